# Signing in, and choosing a password.

web-sign-in-title = Sign in
web-sign-in-lead = Use your orvane username and password.
web-sign-in-username = Username
web-sign-in-password = Password
web-sign-in-failed = Sign in failed
web-sign-in-offline = Network error — try again.
web-sign-in-change = Change password
web-sign-in-change-lead = You must set a new password before using the wiki.
web-sign-in-current = Current password
web-sign-in-new = New password
web-sign-in-again = Confirm new password
web-sign-in-update = Update password
web-sign-in-change-failed = Password change failed
