"""A stand-in for the services of language models, for requests of orvane's own. It refuses what they refuse."""

import http.server
import json
import pathlib
import re
import threading
import urllib.parse

ANSWERS = pathlib.Path(__file__).with_name("model_answers")


def recorded(name):
    """The status, the headers and the body of an answer as a service sent it."""
    head, body = (ANSWERS / f"{name}.http").read_bytes().split(b"\n\n", 1)
    status, *fields = head.decode().split("\n")
    return int(status.split()[1]), dict(field.split(": ", 1) for field in fields), body


class ModelService:
    """Answers in turn, then goes on with the last: a text, an object, (status, headers, body), "silence", which lasts
    until the client has gone, or "cut", which ends in the middle. `seen` has what it was asked, `refused` why it did
    not like it. `pages` are for all other questions, such as those for tokens: by their path, an object or (status, object),
    or a function of the question's fields that returns one; `asked` has their fields."""

    def __init__(self, *answers, is_compatible=False, pages=None):
        self.answers = list(answers) or ["done"]
        self.pages = pages or {}
        self.asked = []
        self.headers = []
        self.seen = []
        self.refused = []
        self.waiting = threading.Semaphore(0)  # one for each silence that has begun
        self._lock = threading.Lock()
        service = self

        class Handler(http.server.BaseHTTPRequestHandler):
            protocol_version = "HTTP/1.1"
            wbufsize = -1  # in one piece: in two, the second waits 40 ms for the first one's receipt

            def log_message(self, *_):
                pass

            def do_GET(self):
                length = int(self.headers.get("content-length", 0))
                sent = self.rfile.read(length).decode()
                fields = json.loads(sent) if sent.startswith("{") else dict(urllib.parse.parse_qsl(sent))
                service.asked.append(fields)
                page = service.pages.get(self.path, (404, {"message": "Not Found"}))
                page = page(fields) if callable(page) else page
                self.answer(*(page if isinstance(page, tuple) else (200, page)))

            def answer(self, status, value):
                body = json.dumps(value).encode()
                self.send_response(status)
                self.send_header("content-type", "application/json")
                self.send_header("content-length", str(len(body)))
                self.end_headers()
                self.wfile.write(body)

            def do_POST(self):
                if self.path in service.pages or self.headers["content-type"] == "application/x-www-form-urlencoded":
                    return self.do_GET()
                request = json.loads(self.rfile.read(int(self.headers["content-length"])))
                service.headers.append(self.headers)
                answer = service.answer_to(self.path, request, is_compatible)
                if answer == "silence":
                    service.waiting.release()
                    self.connection.recv(1)
                    self.close_connection = True
                    return
                status, headers, body = (200, {}, b'{"model": ') if answer == "cut" else answer
                self.send_response(status)
                for name, value in {"content-type": "application/json", **headers}.items():
                    self.send_header(name, value)
                self.send_header("content-length", str(len(body) + (answer == "cut")))
                self.end_headers()
                self.wfile.write(body)
                self.close_connection = answer == "cut"

        self.server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
        self.server.daemon_threads = True
        self.url = f"http://127.0.0.1:{self.server.server_port}"
        threading.Thread(target=self.server.serve_forever, args=[0.01], daemon=True).start()

    def close(self):
        self.server.shutdown()
        self.server.server_close()

    def answer_to(self, path, request, is_compatible):
        problems_in, answer_with = next(speaker for end, speaker in SPEAKERS.items() if path.endswith(end))
        problems = list(problems_in(request, is_compatible))
        with self._lock:
            self.seen.append(request)
            self.refused += problems
            answer = self.answers.pop(0) if len(self.answers) > 1 else self.answers[0]
        if problems:
            return 400, {}, json.dumps({"error": {"type": "invalid_request_error", "message": problems[0]}}).encode()
        if isinstance(answer, tuple) or answer in ("silence", "cut"):
            return answer
        return 200, {}, json.dumps(answer_with(request, answer)).encode()


def claude_answer(request, answer):
    block = {"type": "text", "text": answer if isinstance(answer, str) else json.dumps(answer)}
    if request.get("tools") and not isinstance(answer, str):
        block = {"type": "tool_use", "id": "toolu_1", "name": request["tools"][0]["name"], "input": answer}
    return {"id": "msg_1", "type": "message", "role": "assistant", "model": request["model"], "content": [block],
            "stop_reason": "end_turn", "usage": {"input_tokens": 10, "output_tokens": 5}}


def openai_answer(request, answer):
    text = answer if isinstance(answer, str) else json.dumps(answer)
    return {"id": "chat_1", "object": "chat.completion", "created": 1, "model": request["model"],
            "choices": [{"index": 0, "message": {"role": "assistant", "content": text}, "finish_reason": "stop"}],
            "usage": {"prompt_tokens": 10, "completion_tokens": 5, "total_tokens": 15}}


def responses_answer(request, answer):
    text = answer if isinstance(answer, str) else json.dumps(answer)
    return {"id": "resp_1", "object": "response", "status": "completed", "model": request["model"],
            "output": [{"type": "message", "role": "assistant", "content": [{"type": "output_text", "text": text}]}],
            "usage": {"input_tokens": 10, "output_tokens": 5, "total_tokens": 15}}


def gemini_answer(_, answer):
    text = answer if isinstance(answer, str) else json.dumps(answer)
    return {"candidates": [{"content": {"role": "model", "parts": [{"text": text}]}, "finishReason": "STOP"}],
            "usageMetadata": {"promptTokenCount": 10, "candidatesTokenCount": 5}}


# --- What the services refuse, by their makers' documentation and client libraries ---


def unknown_members(request, known):
    return [f"unknown member {name}" for name in request if name not in known.split()]


def claude_problems(request, _):
    yield from unknown_members(request, "model max_tokens messages system temperature tools tool_choice output_config thinking")
    name = re.search(r"claude-(opus|sonnet|haiku|fable|mythos)-(preview|\d\d?(?!\d))(?:-(\d\d?)(?!\d))?", request["model"])
    family, version = (name[1], (4, 6) if name[2] == "preview" else (int(name[2]), int(name[3] or 0))) if name else (None, None)

    def since(**versions):
        return family in versions and version >= versions[family]

    thinking = request.get("thinking", {}).get("type")
    effort = request.get("output_config", {}).get("effort")
    is_forced = "tool_choice" in request
    if is_forced and since(opus=(5, 5), sonnet=(5, 5), fable=(5, 1), mythos=(5, 1)):
        yield "tool_choice: forced tool use is not supported"
    if is_forced and thinking == "adaptive":
        yield "Thinking may not be enabled when tool_choice forces tool use."
    if "temperature" in request and (thinking == "adaptive" or since(opus=(4, 7), sonnet=(5, 0), haiku=(5, 5), fable=(5, 0), mythos=(5, 0))):
        yield "temperature may only be set to 1"
    if effort and not since(opus=(4, 5), sonnet=(4, 6), haiku=(5, 5), fable=(5, 0), mythos=(4, 6)):
        yield "output_config.effort is not supported"
    if effort == "max" and since(opus=(4, 5)) and not since(opus=(4, 6)):
        yield "output_config.effort: no max"
    if effort == "xhigh" and not since(opus=(4, 7), sonnet=(5, 0), haiku=(5, 5), fable=(5, 0), mythos=(5, 0)):
        yield "output_config.effort: no xhigh"
    if thinking == "adaptive" and not since(opus=(4, 6), sonnet=(4, 6), haiku=(5, 5), fable=(5, 0), mythos=(4, 6)):
        yield "thinking: adaptive is not supported"
    if thinking == "disabled" and since(opus=(5, 5), sonnet=(5, 5), fable=(5, 0), mythos=(4, 6)):
        yield "thinking: disabled is not supported"
    if thinking == "between_tools" and not since(sonnet=(5, 5)):
        yield "thinking: between_tools is not supported"


OPENAI_EFFORTS = [(r"gpt-5\.1", "none low medium high"), (r"gpt-5\.3-codex", "low medium high xhigh"),
                  (r"gpt-5\.[24]", "none low medium high xhigh"), (r"gpt-6\.3-astra", "low medium high xhigh max"),
                  (r"gpt-5(?!\.)", "minimal low medium high"), (r"o\d", "low medium high")]


def openai_problems(request, is_compatible):
    known = "model messages max_tokens max_completion_tokens temperature response_format reasoning_effort"
    yield from unknown_members(request, known + " reasoning chat_template_kwargs stream" * is_compatible)
    if is_compatible:
        return
    schema_format = request.get("response_format", {}).get("json_schema")
    if schema_format:
        yield from strict_schema_problems(schema_format["schema"], "root")
    model, effort = request["model"], request.get("reasoning_effort")
    if not re.match(r"(gpt-[5-9]|o\d)", model) or "chat" in model:
        if effort:
            yield "Unrecognized request argument supplied: reasoning_effort"
        return
    if "max_tokens" in request:
        yield "Unsupported parameter: 'max_tokens'. Use 'max_completion_tokens' instead."
    if "temperature" in request:
        yield "Unsupported value: 'temperature'"
    allowed = next((efforts.split() for beginning, efforts in OPENAI_EFFORTS if re.match(beginning, model)), None)
    if effort and allowed and effort not in allowed:
        yield f"Unsupported value: 'reasoning_effort' does not support '{effort}'"


def responses_problems(request, _):
    yield from unknown_members(request, "model instructions input max_output_tokens temperature store stream text reasoning")
    for message in request["input"]:
        if [part["type"] for part in message["content"]] != ["output_text" if message["role"] == "assistant" else "input_text"]:
            yield f"input: no such content for {message['role']}"
    schema_format = request.get("text", {}).get("format")
    if schema_format:
        yield from strict_schema_problems(schema_format["schema"], "root")
    if request.get("max_output_tokens", 16) < 16:
        yield "Invalid 'max_output_tokens': integer below minimum value"
    effort = request.get("reasoning", {}).get("effort")
    as_chat = {"model": request["model"], **({"reasoning_effort": effort} if effort else {}),
               **{name: request[name] for name in ["temperature"] if name in request}}
    yield from openai_problems(as_chat, False)


def codex_problems(request, _):
    if "instructions" not in request:
        yield "Instructions are required"
    if request.get("store") is not False or request.get("stream") is not True:
        yield "Store must be set to false and stream to true"
    for name in ("temperature", "max_output_tokens"):
        if name in request:
            yield f"Unsupported parameter: {name}"
    yield from responses_problems(request, False)


def gemini_problems(request, _):
    yield from unknown_members(request, "contents systemInstruction generationConfig")
    settings = request["generationConfig"]
    yield from unknown_members(settings, "maxOutputTokens temperature thinkingConfig responseMimeType responseSchema")
    if "responseSchema" in settings:
        yield from gemini_schema_problems(settings["responseSchema"], "response_schema")


def gemini_schema_problems(schema, place):
    known = ("type format title description nullable enum properties required items anyOf minItems maxItems minimum "
             "maximum minLength maxLength pattern")
    yield from (f"{place}: {problem}" for problem in unknown_members(schema, known))
    if not isinstance(schema.get("type"), str) and "anyOf" not in schema:
        yield f"{place}: schema didn't specify the schema type field"
    if schema.get("type") == "object":
        if not schema.get("properties"):
            yield f"{place}.properties: should be non-empty for OBJECT type"
        for name in schema.get("required", []):
            if name not in schema["properties"]:
                yield f"{place}.required: property {name} is not defined"
    if schema.get("type") == "array" and "items" not in schema:
        yield f"{place}.items: missing field."
    for inner in [*schema.get("properties", {}).values(), *schema.get("anyOf", []), *([schema["items"]] if "items" in schema else [])]:
        yield from gemini_schema_problems(inner, place)


def strict_schema_problems(schema, place):
    for keyword in ("oneOf", "allOf", "not", "default", "patternProperties"):
        if keyword in schema:
            yield f"{place}: {keyword} is not permitted"
    if "$ref" in schema and len(schema) > 1:
        yield f"{place}: $ref cannot have keywords"
    if schema.get("type") == "object":
        if schema.get("additionalProperties") is not False or schema.get("required") != list(schema.get("properties", {})):
            yield f"{place}: an object must be closed, and all of it required"
    for holder in ("properties", "$defs"):
        for name, inner in schema.get(holder, {}).items():
            yield from strict_schema_problems(inner, f"{place}.{name}")
    for inner in schema.get("anyOf", []) + ([schema["items"]] if "items" in schema else []):
        yield from strict_schema_problems(inner, place)


SPEAKERS = {  # by the end of the path; the first that fits
    "/messages": (claude_problems, claude_answer),
    "/chat/completions": (openai_problems, openai_answer),
    "/codex/responses": (codex_problems, responses_answer),
    "/responses": (responses_problems, responses_answer),
    ":generateContent": (gemini_problems, gemini_answer),
}
