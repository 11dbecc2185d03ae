// Requests to the editor, which offers its tools over MCP with the Streamable HTTP transport.
import type { DramaEditorHandoffState } from "../../../../shared/drama/delivery-records.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";

const TIMEOUT_MS = 60_000;
const ENDPOINT = "/api/external-mcp/mcp";

type Json = Record<string, unknown>;

/** The editor did not do what it was asked, or first wants the user to agree. */
export class EditorRefusal extends Error {
  readonly waitsForUser: boolean;

  constructor(message: string, waitsForUser: boolean) {
    super(message);
    this.waitsForUser = waitsForUser;
  }
}

/** The editor was restarted since and no longer knows the session. */
export class SessionLostError extends Error {}

export interface EditorExchange {
  rpc(method: string, params: Json, isNotification?: boolean): Promise<Json>;
  tool(name: string, args?: Json): Promise<Json>;
}

/**
 * Both calls share `state`: `rpc` builds its headers from it and writes a new session id back, and
 * `tool` goes through `rpc`, so either can end in `SessionLostError`.
 */
export function createEditorExchange(state: DramaEditorHandoffState, persist: () => void): EditorExchange {
  let requests = 0;

  async function rpc(method: string, params: Json, isNotification = false): Promise<Json> {
    // Ids count up from 1 for each exchange. A notification has none, and `JSON.stringify` then
    // leaves the member out, which is how JSON-RPC tells it from a request.
    const id = isNotification ? undefined : ++requests;
    const response = await fetch(new URL(ENDPOINT, state.baseUrl), {
      method: "POST",
      headers: headersFor(state),
      body: JSON.stringify({ jsonrpc: "2.0", id, method, params }),
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    if (!response.ok) {
      // A body that is neither read nor cancelled could keep its connection occupied.
      await response.body?.cancel();
      const message = `Dravelle 连接失败：HTTP ${response.status}`;
      // A 404 means a lost session only when there is a session id. Without one it is an ordinary
      // connection failure.
      throw response.status === 404 && state.mcpSessionId ? new SessionLostError(message) : new Error(message);
    }
    const sessionId = response.headers.get("mcp-session-id");
    // Saves only when the id differs, so a header repeated with each answer causes no further
    // writes.
    if (sessionId && sessionId !== state.mcpSessionId) {
      state.mcpSessionId = sessionId;
      persist();
    }
    if (isNotification || response.status === 202) {
      await response.body?.cancel();
      return {};
    }
    const isStream = response.headers.get("content-type")?.includes("text/event-stream");
    const answer = isStream ? await messageWithId(response, id) : await response.json();
    // The id is compared here for both kinds of answer, because `messageWithId` returns its last
    // line without comparing it. A stream that ends without a message gives undefined and fails
    // here too.
    if (!isRecord(answer) || answer.id !== id || answer.error) {
      const error = isRecord(answer) && isRecord(answer.error) ? answer.error : {};
      throw new Error(isText(error.message) ? error.message : "Dravelle 返回无效响应");
    }
    return isRecord(answer.result) ? answer.result : {};
  }

  return {
    rpc,
    async tool(name, args = {}) {
      const result = await rpc("tools/call", { name, arguments: args });
      const value = toolValue(result);
      const { error, ok, outcome, status, message } = value;
      // The template turns a missing status into the text "undefined", which is in neither list,
      // so no type check is needed.
      const waitsForUser = ["awaiting_approval", "awaiting_confirmation", "requires_confirmation"].includes(
        `${status}`,
      );
      const hasFailed = ["rejected", "failed", "cancelled"].includes(`${outcome}`);
      // A call can succeed as a request and still fail as a tool. `{ ok: true, status:
      // "awaiting_approval" }` is refused as well, with `waitsForUser` set.
      if (result.isError || error || ok === false || hasFailed || waitsForUser) {
        // `error` may be text or a record with a message. The first text in this order becomes the
        // refusal's message.
        const reasons = [error, message, isRecord(error) && error.message];
        throw new EditorRefusal(reasons.find(isText) ?? "Dravelle 需要在编辑器中确认此操作", waitsForUser);
      }
      return value;
    },
  };
}

function headersFor({ mcpSessionId, protocolVersion }: DramaEditorHandoffState): Record<string, string> {
  // Read for each request, not once when the exchange is created.
  const token = process.env.DRAVELLE_MCP_TOKEN;
  return {
    "Content-Type": "application/json",
    Accept: "application/json, text/event-stream",
    ...(mcpSessionId && { "Mcp-Session-Id": mcpSessionId }),
    ...(protocolVersion && { "MCP-Protocol-Version": protocolVersion }),
    ...(token && { Authorization: `Bearer ${token}` }),
  };
}

/** Other messages may come first. Leaving the loop closes the stream. */
async function messageWithId({ body }: Response, id: number | undefined): Promise<unknown> {
  let rest = "";
  for await (const piece of body?.pipeThrough(new TextDecoderStream()) ?? []) {
    const lines = (rest + piece).split("\n");
    // Pieces may end in the middle of a line. After `data: {}\nda` the `da` waits here for the
    // next piece.
    rest = lines.pop()!;
    for (const line of lines) {
      const message = messageIn(line);
      if (isRecord(message) && message.id === id) return message;
    }
  }
  // The last line may come without a line break, so it is still in `rest`.
  return messageIn(rest);
}

function messageIn(line: string): unknown {
  const text = line.trim();
  // Each `data:` line must hold one whole JSON message. Event names and blank lines give
  // undefined, which the caller skips.
  return text.startsWith("data:") ? JSON.parse(text.slice("data:".length)) : undefined;
}

/**
 * Structured content goes first, then the first text item read as JSON. JSON that is no record,
 * such as `3`, gives an empty record, so `tool` can take members from the result without checks.
 */
function toolValue({ structuredContent, content }: Json): Json {
  if (isRecord(structuredContent)) return structuredContent;
  const item = Array.isArray(content) ? content.find((entry) => isRecord(entry) && entry.type === "text") : undefined;
  if (!item) return {};
  try {
    const value: unknown = JSON.parse(item.text);
    return isRecord(value) ? value : {};
  } catch {
    // A tool that fails may say so in plain words.
    return { message: item.text };
  }
}
