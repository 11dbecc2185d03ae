import type { MeetingResult } from "../../../shared/meetings/records.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";

/** A failure whose message is a whole sentence already, so that it gets no lead. */
export class Refusal extends Error {}

type Report = (error: string) => void;

export function failure(lead: string, thrown: unknown, report?: Report): { ok: false; error: string } {
  const error = thrown instanceof Refusal ? thrown.message : lead + errorMessage(thrown);
  report?.(error);
  return { ok: false, error };
}

/** Turns what `work` returns or throws into a result for the page. */
export function resultOf<Data extends object>(
  lead: string,
  work: () => Promise<Data>,
  report?: Report,
): Promise<MeetingResult<Data>> {
  return work().then(
    (data) => ({ ok: true as const, ...data }),
    (thrown) => failure(lead, thrown, report),
  );
}
