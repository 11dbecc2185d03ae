/*
 * Adds records to the session log that show how a model request came about: stages of its context,
 * the assembled prompt, and the call itself, which runs inside an inspection scope. While the
 * diagnostic log is off, nothing is recorded and the call runs directly. Records are built and
 * appended in one guarded place, so a failure there costs a record and not the request.
 */
import { randomUUID } from "node:crypto";
import { isRecord } from "../../shared/rules.ts";
import { nowIso } from "../core/clock.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { withContextInspection } from "../providers/transport/http/fetch-inspection.ts";
import { assembleProviderPrompt, type RequestPromptContext } from "../providers/wire/assembly/request-assembly.ts";
import { type ProviderItem, partsImages, partsText } from "../providers/wire/provider-items.ts";
import { isDiagnosticLogOn } from "./debug-records.ts";

/** Records a stage on the way from a session's history to a request. */
export function logContextPipelineEvent(
  host: CorvantaBackendHost,
  sessionId: string,
  type: string,
  payload: Record<string, unknown>,
): void {
  if (isDiagnosticLogOn(host)) appendContextRecord(host, sessionId, type, () => payload);
}

/** Runs a model call; while a log is on, also records what the call was made from and what went over the wire. */
export async function inspectContextForSession<Result>(
  host: CorvantaBackendHost,
  sessionId: string,
  purpose: string,
  sources: unknown,
  call: () => Promise<Result>,
): Promise<Result> {
  if (!isDiagnosticLogOn(host)) return call();
  // `sources` can be anything. If it is no record, this is `false`, which the next test turns
  // away.
  const context = isRecord(sources) && sources.context;
  if (isRecord(context)) {
    // The prompt is assembled inside the function, which runs within the guard of
    // `appendContextRecord`. Assembled here, a context that can't be turned into a prompt would
    // make the model call fail.
    appendContextRecord(host, sessionId, "context.prompt.assembled", () => ({ purpose, ...describePrompt(context) }));
  }
  const scope = {
    sessionId,
    sessionTitle: host.sessions.get(sessionId)?.title,
    operationId: host.operationIdBySession.get(sessionId),
    submissionId: host.submissionIdBySession.get(sessionId),
    purpose,
    sources,
    sessionLog: host.sessionLog,
    logRoot: host.sessionLog.getLogRoot(),
  };
  return withContextInspection(scope, call);
}

/** Whatever fails here must not reach the work that is looked at. */
function appendContextRecord(
  host: CorvantaBackendHost,
  sessionId: string,
  type: string,
  payload: () => Record<string, unknown>,
): void {
  const recordId = () => `context-${randomUUID()}`;
  try {
    // `payload()` is called while the record is put together, so its errors are caught here too.
    host.sessionLog.appendRecord(
      {
        eventId: recordId(),
        mutationId: recordId(),
        sessionId,
        type,
        at: nowIso(),
        source: "host",
        payload: payload(),
      },
      host.sessions.get(sessionId)?.title,
    );
  } catch {
    console.warn("[session-log] context pipeline observation unavailable");
  }
}

function describePrompt(context: RequestPromptContext): Record<string, unknown> {
  const { instructions, items } = assembleProviderPrompt(context, "");
  const itemCounts: Record<string, number> = {};
  // Two user messages and one function call give `{ "message.user": 2, "function_call": 1 }`.
  for (const item of items) itemCounts[nameOf(item)] = (itemCounts[nameOf(item)] ?? 0) + 1;
  // A text for reading, not what is sent: each item stands under its name in brackets.
  // `promptLength` therefore counts these labels and the blank lines between items as well.
  const prompt = [instructions, ...items.map((item) => `[${nameOf(item)}]\n${textOf(item)}`)].join("\n\n");
  return {
    prompt,
    promptLength: prompt.length,
    instructionsLength: instructions.length,
    itemCounts,
    images: items.reduce((sum, item) => sum + ("content" in item ? partsImages(item.content).length : 0), 0),
  };
}

const nameOf = (item: ProviderItem) => (item.type === "message" ? `message.${item.role}` : item.type);

function textOf(item: ProviderItem): string {
  if (item.type === "function_call") return `${item.name} ${JSON.stringify(item.arguments)}`;
  // Encrypted reasoning can't be read in a log, so only its length is noted.
  return item.type === "reasoning" ? `${item.encryptedContent.length} encrypted characters` : partsText(item.content);
}
