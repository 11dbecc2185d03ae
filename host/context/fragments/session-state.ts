import type { FragmentContext } from "./fragment.ts";

export function sessionStateLines({ pendingIntentFact, sessionArtifacts = [] }: FragmentContext): string[] {
  const lines = pendingIntentFact ? ["Pending continuation state:", `- ${pendingIntentFact}`] : [];
  if (sessionArtifacts.length === 0) return lines;
  return [
    ...lines,
    ...(lines.length > 0 ? [""] : []),
    "Artifacts produced in this session:",
    ...sessionArtifacts.map((path) => `- ${path}`),
  ];
}
