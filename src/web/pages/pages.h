// The pages of the web interface, one file each. See frame/visit.h for how one is made.
#pragma once

#include "web/frame/visit.h"

namespace orvane::web {

http::Response home_page(const Visit& visit);
http::Response project_page(const Visit& visit);
http::Response agent_page(const Visit& visit);  // in one project
http::Response session_page(const Visit& visit);
http::Response retrievals_page(const Visit& visit);  // what a session searched for
http::Response inbox_page(const Visit& visit);  // what people and projects write to agents
http::Response search_page(const Visit& visit);
http::Response graph_page(const Visit& visit);
http::Response project_graph_page(const Visit& visit);
http::Response history_page(const Visit& visit);
http::Response wiki_page(const Visit& visit);  // or the pages of a folder

http::Response guides_page(const Visit& visit);
http::Response guide_page(const Visit& visit);

// For operators.
http::Response health_page(const Visit& visit);
http::Response pending_page(const Visit& visit);
http::Response workstreams_page(const Visit& visit);

// Open to everybody.
http::Response sign_in_page(const Visit& visit);
http::Response new_password_page(const Visit& visit);

}  // namespace orvane::web
