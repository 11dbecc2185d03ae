/** A failed model call for which the server gave a reason. */
export interface ReportedFailure {
  kind: "limited" | "refused" | "broken" | "unanswered";
  /** The status and the server's own words. */
  reason: string;
}

const patterns = [
  ["limited", /\bfailed: (429\b.*)/],
  ["refused", /\bfailed: (4(?!08)\d\d\b.*)/],
  ["broken", /\bfailed: (5(?!04)\d\d\b.*)/],
  ["unanswered", /^Provider response failed: (.+)/],
  ["unanswered", /^Provider returned an (empty \w+ result \(finish: (?!transport_eof).+\))/],
] as const;

/** Reads the message of a failed model call. Returns null for a time-out or a lost connection. */
export function reportedFailure(message: string): ReportedFailure | null {
  for (const [kind, pattern] of patterns) {
    const reason = pattern.exec(message)?.[1];
    if (reason) return { kind, reason };
  }
  return null;
}
