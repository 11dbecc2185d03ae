// A video editor that only takes films in. It speaks MCP as a real one does, and forgets its sessions when it restarts.
import { randomUUID } from "node:crypto";
import { type Answer, eventStream, json } from "../gateway/answer.ts";
import { type ServiceRequest, startLoopbackServer } from "../practice/loopback-server.ts";

type Json = Record<string, unknown>;

export async function startStandInEditor() {
  // restart clears the sessions but not the imports: a client gets 404 until it initializes again,
  // yet a film imported earlier keeps its assetId.
  const sessions = new Set<string>();
  const imported = new Map<string, Json>();
  const behaviour = { asksUser: false };

  function importMedia(file: Json, origin: string): Json {
    // Nothing is recorded while the user is being asked, so the same call can import the film once
    // the flag is off.
    if (behaviour.asksUser) return { status: "awaiting_confirmation" };
    // Films are told apart by their hash. The first becomes asset-1, one with another hash
    // asset-2, and the first sent again is asset-1 still, though its editorUrl follows the
    // projectId of the current call.
    const known = imported.get(String(file.sha256)) ?? { ...file, assetId: `asset-${imported.size + 1}` };
    imported.set(String(file.sha256), known);
    return { assetId: known.assetId, editorUrl: `${origin}/projects/${file.projectId}` };
  }

  function respond({ method, url, headers, body }: ServiceRequest): Answer {
    if (url.pathname !== "/api/external-mcp/mcp") return json({ error: "not found" }, 404);
    if (method !== "POST") return json({ error: "method not allowed" }, 405);
    if (!/json.*event-stream/.test(headers.accept ?? "")) return json({ error: "not acceptable" }, 406);
    const request: { id?: number; method: string; params: Json } = JSON.parse(body);
    const { id, params } = request;
    const answer = (result: Json) => ({ jsonrpc: "2.0", id, result });
    // This is the one method answered without a session, as it hands out the session id that later
    // requests must send back. The client's protocol version is echoed.
    if (request.method === "initialize") {
      const session = randomUUID();
      sessions.add(session);
      const { protocolVersion } = params;
      const result = { protocolVersion, capabilities: { tools: {} }, serverInfo: { name: "practice", version: "1" } };
      return { ...json(answer(result)), headers: { "mcp-session-id": session } };
    }
    // A missing header becomes the text "undefined", which is no session, so it gets 404 as well.
    if (!sessions.has(String(headers["mcp-session-id"]))) return json({ error: "unknown session" }, 404);
    // A JSON-RPC message without an id is a notification and expects no result.
    if (id === undefined) return { status: 202 };
    if (request.method !== "tools/call" || params.name !== "import_media") {
      return json({ jsonrpc: "2.0", id, error: { code: -32601, message: `Unknown: ${request.method}` } });
    }
    const value = importMedia(params.arguments as Json, `http://${headers.host}`);
    const progress = { jsonrpc: "2.0", method: "notifications/progress", params: { progress: 1 } };
    // The progress notice comes before the result, so a client has to read past the first event.
    // The value is JSON inside a text, and needs parsing a second time.
    return eventStream([progress, answer({ content: [{ type: "text", text: JSON.stringify(value) }] })]);
  }

  const { origin, close } = await startLoopbackServer(respond);
  return { origin, close, behaviour, imported, restart: () => sessions.clear() };
}
