// Where the checkout's runtime has its files. The host knows those that `pins.ts` names; these are the driver's own.

export const CORE_FILES = {
  node: "node/bin/node",
  ffmpeg: "tools/ffmpeg",
  ffprobe: "tools/ffprobe",
  player: "driver/player.js",
  compiler: "driver/typescript.cjs",
};

export const BROWSER_FILE = "headless-browser";
