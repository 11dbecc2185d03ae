// Reads out of a chat, by fixed rules, what the video is to be about.
import type { Session, SessionMessage } from "../../../../shared/session/session.ts";
import type {
  VideoCorvantaSourceRecord as SourceRecord,
  VideoCorvantaContextCollection,
} from "../../../../shared/video/context/classification.ts";
import {
  type VideoCorvantaContextEnvelope as Envelope,
  type VideoCorvantaContextAttachment as Material,
  parseEnvelope,
} from "../../../../shared/video/context/envelope.ts";
import { wishIn } from "../hand-off/visible-prompt.ts";
import { asOmissible, budgetAttachments, type ContextAttachment, displayName, material } from "./attachments.ts";
import {
  appendItem,
  empty,
  itemId,
  omit,
  provenance,
  revision,
  setObjective,
  text,
  withDerivedState,
  withUncertainties,
} from "./envelope.ts";
import { withinHostLimits } from "./host-limits.ts";
import { confirmedProposal, isShortReply, UNCLEAR_REPLY } from "./read-reply.ts";

/**
 * The part of a chat session that the rules read. The messages must come oldest first, because the
 * last user message counts as the latest and a reply is matched with the message before it.
 */
export interface ChatTask {
  id: string;
  title: string;
  summary: string;
  messages: readonly Pick<SessionMessage, "id" | "role" | "content">[];
  attachmentMemory?: readonly ContextAttachment[];
  /** That of the last confirmed video. */
  videoCorvantaContext?: Session["videoCorvantaContext"];
}

/** `prompt` is what the user wrote when opening the workbench; it may be nothing but the call of the skill. */
export function collectTaskVideoCorvantaContext(
  chat: ChatTask,
  prompt: string,
  invocationAttachments: readonly ContextAttachment[] = [],
): VideoCorvantaContextCollection {
  const objective = parseEnvelope(chat.videoCorvantaContext)?.objective?.value;
  const session = withPlainWishes(chat, objective);
  const focus = text(wishIn(prompt, objective));
  // Attachments of the invocation come first, so that for an ID in both lists their copy is the
  // one kept: isFirstOfItsId and the tie rule both favor the earlier.
  const attachments = [...invocationAttachments, ...(session.attachmentMemory ?? [])];
  const invoked = new Set(invocationAttachments.map(({ id }) => id));
  const records = [...textRecords(session, focus), ...attachmentRecords(attachments, invoked)];
  const ids = [...records, ...attachments].map(({ id }) => id);
  // Empty messages are already gone, dropped by textRecords. The last statement serves as the
  // objective when there is no focus.
  const statements = records.filter(({ kind, role }) => kind === "message" && role === "user");

  let envelope = empty("task", session.id, revision(ids, session.title, session.summary));
  envelope = chooseObjective(envelope, session, focus, statements.at(-1));
  // Without a focus, the latest statement has just become the objective; its ID is passed so that
  // it isn't listed again as a constraint. With a focus, it is treated like the others.
  envelope = readReplies(envelope, session, focus ? undefined : statements.at(-1)?.id);
  // In lower case, because bindAttachments looks for lower-case file names in it. Assistant
  // messages are left out: a file that only they mention stays a mere suggestion.
  const explicitText = [focus, ...statements.map((statement) => statement.text)].join(" ").toLowerCase();
  envelope = bindAttachments(envelope, attachments, invoked, explicitText);
  return { envelope: withinHostLimits(withDerivedState(envelope)), records };
}

/** Otherwise the prompt of an earlier video, with its style, would count as what the user wants now. */
function withPlainWishes(chat: ChatTask, objective: string | undefined): ChatTask {
  return {
    ...chat,
    title: wishIn(chat.title),
    messages: chat.messages.map((message) =>
      message.role === "user" ? { ...message, content: wishIn(message.content, objective) } : message,
    ),
  };
}

function textRecords({ summary, title, messages }: ChatTask, focus: string): SourceRecord[] {
  const records: SourceRecord[] = [
    { id: "invocation-focus", kind: "invocation", role: "user", text: focus, authority: "explicit_invocation" },
    { id: "session-summary", kind: "summary", role: "metadata", text: text(summary), authority: "session_summary" },
    { id: "session-title", kind: "title", role: "metadata", text: text(title), authority: "session_summary" },
  ];
  for (const { id, role, content } of messages) {
    if (role === "system") continue;
    const authority = role === "assistant" ? "assistant_evidence" : "user_statement";
    records.push({ id, kind: "message", role, text: text(content), authority });
  }
  // Removes the fixed records too when they have no text, as the focus when the prompt holds no
  // wish.
  return records.filter((record) => record.text !== "");
}

const isFirstOfItsId = (attachment: ContextAttachment, index: number, all: ContextAttachment[]) =>
  all.findIndex(({ id }) => id === attachment.id) === index;

/**
 * The prefix keeps a record's ID apart from the attachment's own, which is held in attachmentId.
 */
const attachmentRecords = (attachments: ContextAttachment[], invoked: Set<string>): SourceRecord[] =>
  attachments.filter(isFirstOfItsId).map((attachment) => ({
    id: `attachment-${attachment.id}`,
    kind: "attachment",
    role: "metadata",
    text: displayName(attachment),
    authority: invoked.has(attachment.id) ? "explicit_invocation" : "session_summary",
    attachmentId: attachment.id,
  }));

/**
 * Takes the strongest source there is: the focus, then the latest user message, then the summary,
 * then the title, with confidence falling from explicit through high and medium to low.
 */
function chooseObjective(
  envelope: Envelope,
  { summary, title }: ChatTask,
  focus: string,
  latest?: SourceRecord,
): Envelope {
  if (focus) {
    return setObjective(envelope, focus, "explicit_invocation", "explicit", [
      { kind: "command", sourceId: "invocation-focus" },
    ]);
  }
  if (latest) return setObjective(envelope, latest.text, "user_statement", "high", provenance(latest.id));
  const [value, confidence, sourceId] = text(summary)
    ? ([summary, "medium", "session-summary"] as const)
    : ([title, "low", "session-title"] as const);
  return setObjective(envelope, value, "session_summary", confidence, [{ kind: "summary", sourceId }]);
}

/** Walks newest first, so that the limits keep the newest. */
function readReplies(start: Envelope, { messages }: ChatTask, objectiveId: string | undefined): Envelope {
  const standing = { scope: "recommendation", status: "active" } as const;
  const uncertainties: Envelope["uncertainties"] = [];
  // The application's own notes may come between a proposal and the reply to it.
  const said = messages.filter(({ role }) => role !== "system");
  let envelope = start;
  // The entries are numbered before the reversal, so index - 1 still means the message said
  // earlier, not the one visited before. The oldest message has none, and so can't confirm
  // anything.
  for (const [index, { id, role, content }] of [...said.entries()].reverse()) {
    const reply = role === "user" ? text(content) : "";
    if (reply === "") continue;
    const prior = said[index - 1];
    const proposal = prior?.role === "assistant" && confirmedProposal(prior.content, reply);
    // The order of the branches matters. A reply that confirms a proposal may be short as well, so
    // confirmation must be tested first; a short reply that confirms nothing becomes an
    // uncertainty, and only what remains counts as a constraint.
    if (proposal) {
      envelope = appendItem(envelope, {
        id: itemId("decision", proposal),
        category: "decision",
        value: text(proposal),
        ...standing,
        authority: "confirmed_decision",
        confidence: "explicit",
        provenance: provenance(prior.id, id),
      });
    } else if (isShortReply(reply)) {
      // The ID is made from the message's ID, since the value is the same for each unclear reply.
      const status = "uncertain";
      uncertainties.push({ id: itemId(status, id), value: UNCLEAR_REPLY, status, provenance: provenance(id) });
    } else if (id !== objectiveId) {
      envelope = appendItem(envelope, {
        id: itemId("constraint", content),
        category: "constraint",
        value: reply,
        ...standing,
        authority: "user_statement",
        confidence: "high",
        provenance: provenance(id),
      });
    }
  }
  return withUncertainties(envelope, uncertainties);
}

function bindAttachments(
  envelope: Envelope,
  attachments: ContextAttachment[],
  invoked: Set<string>,
  explicitText: string,
): Envelope {
  function toMaterial(attachment: ContextAttachment): Material {
    if (invoked.has(attachment.id)) return material(attachment, "invocation", "confirmed", "explicit");
    // Only the last extension goes: Q3.Report.PDF becomes q3.report.
    const baseName = attachment.name.replace(/\.[^.]+$/, "").toLowerCase();
    // Names of one or two characters aren't searched for, as they would turn up within ordinary
    // words: ui.png stays a suggestion even though the word build contains ui.
    return baseName.length > 2 && explicitText.includes(baseName)
      ? material(attachment, "task_history", "auto_bound", "high")
      : material(attachment, "task_history", "suggested", "low");
  }
  const repeats = attachments.filter((...entry) => !isFirstOfItsId(...entry)).map(toMaterial);
  const materials = attachments.filter(isFirstOfItsId).map(toMaterial);
  // Repeats are noted here and kept out of materials, so budgetAttachments finds no duplicates of
  // its own. With oldest, equal ranks keep the list's order.
  return budgetAttachments(omit(envelope, "duplicate", repeats.map(asOmissible)), materials, "oldest");
}
