/*
 * Lists what the session waits for, produced and saw, under headings.
 */
import type { FragmentContext } from "./fragment.ts";

export function sessionStateLines({ pendingIntentFact, sessionArtifacts, wecomFacts }: FragmentContext): string[] {
  const section = (heading: string, items: readonly string[] = []) =>
    items.length > 0 ? ["", heading, ...items.map((item) => `- ${item}`)] : [];
  // Each filled section starts with a blank line; slice drops the first one, and leaves an empty
  // list empty.
  return [
    ...section("Pending continuation state:", pendingIntentFact ? [pendingIntentFact] : []),
    ...section("Artifacts produced in this session:", sessionArtifacts),
    ...section("Seen in WeCom in this session:", wecomFacts),
  ].slice(1);
}
