import type { SourceFacts } from "./sources.ts";

type Named = Pick<SourceFacts, "kind" | "originalName" | "originalPath">;

/** With as much of its folder as tells a file from the others of its name. */
export function distinctName({ kind, originalName, originalPath }: Named, namesakes: readonly Named[]): string {
  const others = namesakes.filter((other) => !other.kind && other.originalPath !== originalPath);
  if (kind || others.length === 0) return originalName;
  const segments = originalPath.split(/[\\/]/);
  const endingOf = (count: number) => segments.slice(-count).join("/");
  let count = 2;
  while (others.some((other) => other.originalPath.replaceAll("\\", "/").endsWith(`/${endingOf(count)}`))) count++;
  return endingOf(count);
}
