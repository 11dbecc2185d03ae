// What a scene gets when it imports the video framework: our own small module with the parts that scenes commonly use.
export { interpolateColors } from "./colors.ts";
export { Easing } from "./easing.ts";
export { cancelRender, continueRender, delayRender } from "./holds.ts";
export { interpolate } from "./interpolate.ts";
export { Audio, Img, staticFile, Video, Video as OffthreadVideo } from "./media.ts";
export { random } from "./random.ts";
export { measureSpring, spring } from "./spring.ts";
export { AbsoluteFill, Freeze, Loop, Sequence, Series, useCurrentFrame, useVideoConfig } from "./timeline.ts";
