import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import type { Session } from "../../../shared/session/session.ts";
import { longestCarried } from "../../core/records/longest-carried.ts";
import { perRecord } from "../../core/records/per-record.ts";

/** The page shows a write by its approval, and has no use for the files themselves, which can be many megabytes. */
export function sessionForPage(session: Session): Session {
  const { pendingIntent } = session;
  return pendingIntent ? { ...session, pendingIntent: withoutLongContents(pendingIntent) } : session;
}

const withoutLongContents = perRecord((intent: PendingIntent): PendingIntent => {
  const { content, files } = intent;
  const shorten = (text: string) => (text.length > longestCarried ? "" : text);
  return {
    ...intent,
    content: content && shorten(content),
    ...(files && { files: files.map((file) => ({ ...file, content: shorten(file.content) })) }),
  };
});
