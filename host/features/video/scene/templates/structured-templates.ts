import { getAvatarGridSource } from "./avatar-grid.ts";

export interface TemplateAliases {
  logoAlias?: string | undefined;
  /** One entry for each media slot; undefined for an empty one. */
  mediaAliases: readonly (string | undefined)[];
}

const templates = new Map<string, (aliases: TemplateAliases) => string>([
  ["avatar-grid-radial-build-colorize", ({ mediaAliases }) => getAvatarGridSource(mediaAliases)],
]);

/** The scene that the host supplies for a style in place of the model's, if it has one. */
export function getVideoCorvantaStructuredTemplateSource(
  styleKey: string,
  aliases: TemplateAliases,
): string | undefined {
  return templates.get(styleKey)?.(aliases);
}
