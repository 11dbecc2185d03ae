import { nameAmong } from "../paths.ts";
import type { SourceFacts } from "./sources.ts";

type Named = Pick<SourceFacts, "kind" | "originalName" | "originalPath">;

/** With as much of its folder as tells a file from the others of its name. */
export function distinctName({ kind, originalName, originalPath }: Named, namesakes: readonly Named[]): string {
  const paths = namesakes.flatMap((other) => (other.kind ? [] : other.originalPath));
  return kind ? originalName : nameAmong(originalPath, paths);
}
