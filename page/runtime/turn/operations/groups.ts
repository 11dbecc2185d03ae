import { newestFirst } from "../turn-records.ts";
import { artifactPathsFor } from "./artifacts.ts";
import { candidateTime, type OperationCandidate } from "./candidates.ts";
import { strongKeys } from "./keys.ts";

/** Joins the candidates of each operation, newest first. The operations come in the order in which they began. */
export function groupedCandidates(candidates: readonly OperationCandidate[]): OperationCandidate[][] {
  const entries = candidates.map((candidate, group) => ({ candidate, keys: strongKeys(candidate), group }));

  const owners = new Map<string, (typeof entries)[number]>();
  for (const entry of entries) {
    for (const key of entry.keys) {
      const owner = owners.get(key);
      if (!owner) owners.set(key, entry);
      else moveGroup(entry.group, owner.group);
    }
  }

  // An action that names no operation belongs to the run that left the same file, if there is only one.
  const runs = entries
    .filter(({ candidate }) => candidate.type === "record")
    .map(({ candidate, group }) => ({ paths: new Set(artifactPathsFor(candidate)), group }));
  for (const entry of entries) {
    if (entry.candidate.type !== "action" || entry.keys.length > 0) continue;
    const paths = artifactPathsFor(entry.candidate);
    const sharing = runs.filter((run) => paths.some((path) => run.paths.has(path)));
    const [group, ...others] = new Set(sharing.map((run) => run.group));
    if (group !== undefined && others.length === 0) entry.group = group;
  }

  return [...Map.groupBy(entries, ({ group }) => group).values()]
    .map((group) => group.map(({ candidate }) => candidate))
    .map((members) => ({ members, start: startTime(members), id: members.map(({ id }) => id).sort()[0]! }))
    .sort((left, right) => left.start - right.start || left.id.localeCompare(right.id))
    .map(({ members }) => newestFirst(members, candidateTime));

  function moveGroup(from: number, to: number): void {
    for (const entry of entries) if (entry.group === from) entry.group = to;
  }
}

function startTime(members: readonly OperationCandidate[]): number {
  const times = members.map(candidateTime).filter((time) => time > 0);
  return times.length > 0 ? Math.min(...times) : 0;
}
