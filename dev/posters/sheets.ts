// Opening a page and taking a screenshot cost far more than drawing a small frame. So one page holds several scenes,
// and each of its screenshots holds several of their frames.
import sharp, { type Sharp } from "sharp";
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../shared/video/limits.ts";
import type { StillScene, Studio } from "../render-runtime/stills.ts";

const { width, height } = VIDEO_CORVANTA_VIDEO_PROFILE;

export interface Tile {
  /** An index into the scenes. */
  scene: number;
  frame: number;
}

/** PNG pictures, each with `across` × `across` of the tiles in reading order. Rejects with what a scene threw. */
export function drawSheets(studio: Studio, scenes: StillScene[], tiles: Tile[], across: number): Promise<Buffer[]> {
  const perSheet = across ** 2;
  const enclosed = ({ source }: StillScene) =>
    `(() => {${source.replace(/^import .*/gm, "").replace("export const Scene =", "const Scene =")}\nreturn Scene; })()`;
  const source = `import { createContext, Fragment, useContext } from "react";
import { AbsoluteFill, Easing, Freeze, interpolate, useCurrentFrame } from "remotion";
const scenes = [${scenes.map(enclosed).join()}];
export const Scene = ({ tiles, props }) => {
  const first = useCurrentFrame() * ${perSheet};
  return tiles.slice(first, first + ${perSheet}).map(({ scene, frame }, i) => {
    const One = scenes[scene];
    const place = { left: (i % ${across}) * ${width / across}, top: Math.floor(i / ${across}) * ${height / across} };
    return (
      <div key={i} style={{ ...place, position: "absolute", width: ${width}, height: ${height}, scale: "${1 / across}", transformOrigin: "0 0" }}>
        <Freeze frame={frame}><One {...props[scene]} /></Freeze>
      </div>
    );
  });
};`;
  const sheets = Array.from({ length: Math.ceil(tiles.length / perSheet) }, (_, sheet) => sheet);
  const props = { tiles, props: scenes.map((scene) => scene.props) };
  return studio.stills({ source, props, durationFrames: sheets.length }, sheets);
}

export function cutTile(sheets: Buffer[], index: number, across: number): Sharp {
  const size = { width: width / across, height: height / across };
  const row = Math.floor(index / across);
  return sharp(sheets[Math.floor(row / across)]).extract({
    ...size,
    left: (index % across) * size.width,
    top: (row % across) * size.height,
  });
}
