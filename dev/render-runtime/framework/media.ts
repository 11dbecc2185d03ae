import { type ComponentProps, createElement, type ReactNode } from "react";
import { useCurrentFrame, useVideoConfig } from "./timeline.ts";

/** The assets lie beside the player's page. */
export const staticFile = (name: string): string => name.toLowerCase();

export const Img = (props: ComponentProps<"img">): ReactNode => createElement("img", props);

interface VideoProps extends ComponentProps<"video"> {
  /** How many frames of the film's beginning are skipped, under either name. */
  startFrom?: number;
  trimBefore?: number;
  /** The frame of the film at which it ends, under either name. */
  endAt?: number;
  trimAfter?: number;
  playbackRate?: number;
}

/** Never plays by itself: it names the moment that belongs to the frame, and the player takes it there. */
export function Video(props: VideoProps): ReactNode {
  const { src, style, className, width, height, loop, playbackRate = 1 } = props;
  const frame = (props.trimBefore ?? props.startFrom ?? 0) + useCurrentFrame() * playbackRate;
  const { fps } = useVideoConfig();
  if (frame >= (props.trimAfter ?? props.endAt ?? Infinity)) return null;
  const element = { src, style, className, width, height, loop, muted: true, preload: "auto" };
  return createElement("video", { ...element, "data-seconds": frame / fps });
}

/** Clips are silent. */
export const Audio = (): ReactNode => null;
