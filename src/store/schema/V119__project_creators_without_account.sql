-- People whom a proxy has signed in have no row in `users`: the id follows from their identity.
ALTER TABLE projects ADD COLUMN created_by_person BLOB;
