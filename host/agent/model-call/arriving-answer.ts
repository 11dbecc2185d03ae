// A save writes the whole workbench, too much for each piece of an answer. So an answer is also written to a small file of
// its own while it arrives. After a crash the next start finds there what the last save lacks.
import { appendFileSync, mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import { isNonBlank } from "../../../shared/rules.ts";
import type { Session } from "../../../shared/session/session.ts";
import { uniqueMoment } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { parseRecord } from "../../providers/transport/parse-record.ts";
import type { LiveAnswerStream } from "../../sessions/events/event-state.ts";
import { sessionEventRoot } from "../../sessions/state/session-events.ts";
import { appendAssistantTimelineDelta, createTaskTimelineStore } from "../../sessions/timeline/timeline-store.ts";

type HostWithStorage = Pick<CorvantaBackendHost, "storageRoot">;

const folderOf = (host: HostWithStorage) => join(sessionEventRoot(host), "arriving-answers");

export class ArrivingAnswer {
  readonly #host: CorvantaBackendHost;
  readonly #file: string;
  #next: Record<string, unknown>;
  #isWritable = true;

  constructor(host: CorvantaBackendHost, sessionId: string, { streamId, turnMessageId }: LiveAnswerStream) {
    this.#host = host;
    // The answers of a turn are restored in the order of their names.
    this.#file = join(folderOf(host), `${uniqueMoment()}.jsonl`);
    this.#next = { sessionId, streamId, turnMessageId };
  }

  write(text: string): void {
    if (!this.#isWritable) return;
    try {
      mkdirSync(dirname(this.#file), { recursive: true });
      appendFileSync(this.#file, `${JSON.stringify({ ...this.#next, text })}\n`, { mode: 0o600 });
      this.#next = {};
    } catch (error) {
      this.#isWritable = false;
      console.warn("An answer can't be kept while it arrives.", error);
    }
  }

  /** To be called when the session holds the whole answer. */
  end(): void {
    this.#host.afterSave(() => rmSync(this.#file, { force: true }));
  }
}

export interface ArrivedAnswer {
  sessionId: string;
  streamId: string;
  turnMessageId: string;
  text: string;
}

/** The answers that were arriving when the last run ended. Their files go once a save holds them. */
export function takeArrivedAnswers(host: CorvantaBackendHost): ArrivedAnswer[] {
  const folder = folderOf(host);
  let names: string[];
  try {
    names = readdirSync(folder).sort();
  } catch {
    // None has ever arrived.
    return [];
  }
  host.afterSave(() => {
    for (const name of names) rmSync(join(folder, name), { force: true });
  });
  return names.flatMap((name) => readAnswer(join(folder, name)) ?? []);
}

/** The session with the answer as far as it had arrived. One that the stored record holds so far stays as it is. */
export function withArrivedAnswer(session: Session, { text, ...stream }: ArrivedAnswer): Session {
  const store = createTaskTimelineStore(session.taskTimeline);
  const segment = store.entries.find(({ id }) => id === `assistant:${stream.streamId}`);
  if (segment?.messageId || segment?.status === "cancelled" || segment?.text?.startsWith(text)) return session;
  const delta = { ...stream, textDelta: text, replaces: true, phase: "answer", done: false } as const;
  return { ...session, taskTimeline: [...appendAssistantTimelineDelta(store, delta).entries] };
}

function readAnswer(file: string): ArrivedAnswer | null {
  // The power may have gone in the middle of the last line.
  const pieces = readFileSync(file, "utf8")
    .split("\n")
    .map(parseRecord)
    .filter((piece) => piece !== undefined);
  const { sessionId, streamId, turnMessageId } = pieces[0] ?? {};
  if (!isNonBlank(sessionId) || !isNonBlank(streamId) || !isNonBlank(turnMessageId)) return null;
  return { sessionId, streamId, turnMessageId, text: pieces.map((piece) => piece.text).join("") };
}
