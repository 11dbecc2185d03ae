// The files that every render project has beside its scene.
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../../../shared/video/limits.ts";

const { fps, width, height } = VIDEO_CORVANTA_VIDEO_PROFILE;

export const jsonText = (value: unknown): string => `${JSON.stringify(value, null, 2)}\n`;

/**
 * Only the frame count differs between projects. The relative imports fix the places: this text
 * belongs in `src/`, next to `Scene`, with `props.json` one folder up.
 */
export const rootSource = (durationFrames: number): string => `import { Composition } from "remotion";
import props from "../props.json";
import { Scene } from "./Scene";

export const RemotionRoot = () => (
  <Composition
    id="VideoCorvanta"
    component={Scene}
    durationInFrames={${durationFrames}}
    fps={${fps}}
    width={${width}}
    height={${height}}
    defaultProps={props}
  />
);
`;

export const INDEX_SOURCE = `import { registerRoot } from "remotion";
import { RemotionRoot } from "./Root";

registerRoot(RemotionRoot);
`;

/**
 * `resolveJsonModule` is needed because the root source imports `props.json`, and `react-jsx`
 * because the sources use JSX without importing React. `noEmit` limits the compiler to checking
 * types.
 */
export const COMPILER_CONFIGURATION = jsonText({
  compilerOptions: {
    target: "ES2022",
    module: "ESNext",
    moduleResolution: "Bundler",
    jsx: "react-jsx",
    resolveJsonModule: true,
    skipLibCheck: true,
    noEmit: true,
  },
  include: ["src"],
});

/**
 * The names are plain text here, so a file renamed in `projectFiles` must be renamed here by hand.
 */
export const README = `# Video project

Corvanta rendered the video beside this folder from these files.

- \`src/Scene.tsx\`: the scene
- \`props.json\`: your texts, colors and numbers
- \`assets/\`: copies of your materials
- \`corvanta-video-manifest.json\`: the digests that tie this project to its preview and its MP4
- \`THIRD_PARTY_NOTICES.md\`: what the render runtime consists of

Corvanta notices a change in this folder and then no longer opens it from the thread. To work on the scene, make a copy.
`;
