// Makes one self-contained scene module of a style's component and the parts of the kit that it uses.
import type { VideoReelmarkRecipe } from "../../../../shared/video/catalog/style.ts";
import type { LogoPicture } from "./kit/clip.tsx";

/** What a scene must know of a logo to show it well. */
export type LogoLook = Pick<LogoPicture, "aspect" | "tones">;

/** The asset aliases of the user's pictures. */
export interface SceneAssets {
  /** One entry for each slot; undefined for an empty one. */
  pictures?: readonly (string | undefined)[];
  logo?: string | undefined;
  logoLook?: LogoLook | undefined;
}

const PLAIN_LOOK: LogoLook = { aspect: 1, tones: [] };

const KEYWORD = "(?:export )?(?:const|function|interface) ";

/** A top-level declaration with its doc comment. The formatter indents everything inside it. */
const DECLARATION = new RegExp(String.raw`^(?:/\*\*.*\n)?${KEYWORD}(\w+).*\n(?:(?!/\*\*|${KEYWORD}).*\n)*`, "gm");

/** `modules` are the sources of the kit and of the style's family. */
export function assembleScene(modules: string[], recipe: VideoReelmarkRecipe, assets: SceneAssets): string {
  const { component, palette, durationInFrames } = recipe;
  const declarations = new Map(
    modules.flatMap((source) =>
      [...source.replaceAll("\r", "").matchAll(DECLARATION)].map(([text, name]) => [name!, text] as const),
    ),
  );
  if (!declarations.has(component)) throw new Error(`The ${recipe.family} scenes have no ${component}`);

  const used = new Set(["Stage", component]);
  for (const name of used) {
    // Comments, members and attributes can be spelled like a declaration without using it.
    const code = declarations.get(name)!.replace(/\/\*\*.*|\/\/ .*/g, "");
    for (const [word] of code.matchAll(/(?<!\w|[^.]\.)\w+\b(?!=|\??:)/g)) if (declarations.has(word)) used.add(word);
  }
  const body = [...declarations]
    .filter(([name]) => used.has(name))
    .map(([, text]) => text.replace(/^export /m, "").trim());

  const picture = (alias: string | undefined, fit: string) =>
    alias
      ? `<Img src={staticFile("${alias}")} style={{ display: "block", width: "100%", height: "100%", objectFit: "${fit}" }} />`
      : "undefined";
  return `import { type CSSProperties, createContext, Fragment, type ReactNode, useContext } from "react";
import { Img, staticFile, useCurrentFrame } from "remotion";

${body.join("\n\n")}

export const Scene = ({ clipCustomization }: { clipCustomization: Customization }) => (
  <Stage
    Style={${component}}
    content={clipCustomization}
    t={useCurrentFrame() / ${durationInFrames - 1}}
    c={${JSON.stringify(palette)}}
    pictures={[${(assets.pictures ?? []).map((alias) => picture(alias, "cover")).join(", ")}]}
    logo={${assets.logo ? `{ picture: ${picture(assets.logo, "contain")}, ...${JSON.stringify(assets.logoLook ?? PLAIN_LOOK)} }` : "undefined"}}
  />
);
`;
}
