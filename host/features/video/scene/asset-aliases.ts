/*
 * Rewrites a scene's source so that `staticFile("asset-001-logo")` becomes
 * `staticFile("asset-001-logo.png")`. The source is parsed to find the literals, but edited as
 * text, so everything outside them stays as it was. Each cut leaves the quotes in place.
 */
import ts from "typescript-api";
import { MAX_VIDEO_CORVANTA_ASSETS } from "../../../../shared/video/limits.ts";
import { validateAssetNames } from "./rules/asset-names.ts";
import { type AssetAlias, SCENE_ENTRYPOINT } from "./scene-records.ts";
import { nodesOf, parseModule } from "./source-program.ts";

/** Replaces the aliases in direct `staticFile` calls by the names of the project's files. */
export function materializeVideoCorvantaAssetAliases(source: string, aliases: readonly AssetAlias[]): string {
  if (typeof source !== "string" || !Array.isArray(aliases) || aliases.length > MAX_VIDEO_CORVANTA_ASSETS) {
    throw new Error("Video Corvanta asset alias input is invalid");
  }
  const targets = targetsByAlias(aliases);
  if (targets.size === 0) return source;

  // Only calls of the plain identifier with a literal first argument count. A member call, a
  // variable or a template with substitutions stays unchanged, as does a literal that is no known
  // alias.
  const literals = [...nodesOf(parseModule(SCENE_ENTRYPOINT, source))]
    .filter(ts.isCallExpression)
    .filter(({ expression }) => ts.isIdentifier(expression) && expression.text === "staticFile")
    .flatMap(({ arguments: [first] }) => (first && ts.isStringLiteralLike(first) ? [first] : []))
    .filter(({ text }) => targets.has(text));
  // From the end, so that earlier positions stay valid.
  return literals
    .sort((one, other) => other.end - one.end)
    .reduce(
      (text, literal) =>
        text.slice(0, literal.getStart() + 1) + targets.get(literal.text) + text.slice(literal.end - 1),
      source,
    );
}

function targetsByAlias(aliases: readonly AssetAlias[]): Map<string, string> {
  // Empty entries are skipped here because reading their `targetName` would throw; the loop below
  // then refuses them with its own message.
  validateAssetNames(aliases.filter(Boolean).map(({ targetName }) => targetName));
  const targets = new Map<string, string>();
  for (const entry of aliases) {
    // The target must be the alias plus a dot and more: `asset-001-logo` fits
    // `asset-001-logo.png`, not `asset-001-logo2.png`. A repeated alias is refused as well.
    const isValid =
      entry &&
      /^asset-\d{3}-[a-z0-9][a-z0-9-]{0,95}$/.test(entry.alias) &&
      entry.targetName.startsWith(`${entry.alias}.`) &&
      !targets.has(entry.alias);
    if (!isValid) throw new Error("Video Corvanta asset alias is invalid");
    targets.set(entry.alias, entry.targetName);
  }
  return targets;
}
