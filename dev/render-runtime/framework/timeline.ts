/*
 * Gives components the current frame and the clip's measures through one React context, and shifts
 * that time for parts of the tree. `Sequence` and `Freeze` read the surrounding value and provide
 * a changed one to their children, while `Series` and `Loop` work out a `from` and hand it to
 * `Sequence`. Nested shifts therefore add up, and no state is kept from one frame to the next.
 */
import {
  Children,
  type ComponentProps,
  type CSSProperties,
  createContext,
  createElement,
  isValidElement,
  type ReactNode,
  useContext,
} from "react";

export interface VideoConfig {
  width: number;
  height: number;
  fps: number;
  durationInFrames: number;
}

/** The time as a component sees it. Inside a sequence, both the frame and the duration are the sequence's own. */
export const Timeline = createContext<(VideoConfig & { frame: number }) | null>(null);

function useTimeline() {
  const timeline = useContext(Timeline);
  if (!timeline) throw new Error("The frame is known only inside a component of the scene.");
  return timeline;
}

export const useCurrentFrame = (): number => useTimeline().frame;

export function useVideoConfig(): VideoConfig {
  // Picks the four fields, so that the context's `frame` doesn't slip into the result.
  const { width, height, fps, durationInFrames } = useTimeline();
  return { width, height, fps, durationInFrames };
}

const FILL: CSSProperties = {
  position: "absolute",
  top: 0,
  left: 0,
  right: 0,
  bottom: 0,
  width: "100%",
  height: "100%",
  display: "flex",
  flexDirection: "column",
};

export function AbsoluteFill({ style, ...rest }: ComponentProps<"div">): ReactNode {
  return createElement("div", { ...rest, style: { ...FILL, ...style } });
}

interface SequenceProps {
  from?: number;
  durationInFrames?: number;
  /** With "none" the children get no box of their own. */
  layout?: "absolute-fill" | "none";
  style?: CSSProperties;
  className?: string;
  children?: ReactNode;
}

/** Shows its children for a span of frames, and counts their frames from its beginning. */
export function Sequence({ from = 0, durationInFrames = Infinity, layout, style, className, children }: SequenceProps) {
  const outer = useTimeline();
  const frame = outer.frame - from;
  // The end is exclusive: from 10 for 5 frames, outer frames 10 to 14 show as 0 to 4. Outside the
  // span the children are unmounted and lose their state.
  if (frame < 0 || frame >= durationInFrames) return null;
  // The length is cut to what the outer one has left: 50 frames from 20 in a clip of 60 become
  // min(50, 40) = 40.
  const value = { ...outer, frame, durationInFrames: Math.min(durationInFrames, outer.durationInFrames - from) };
  // The undefined `flexDirection` overwrites the column of `FILL`, unless `style` sets one.
  const content =
    layout === "none"
      ? children
      : createElement(AbsoluteFill, { className, style: { flexDirection: undefined, ...style } }, children);
  return createElement(Timeline, { value }, content);
}

type SeriesItemProps = Omit<SequenceProps, "from"> & { offset?: number };

/** Plays its `Series.Sequence` children one after the other. A negative `offset` lets one overlap the one before. */
export function Series({ children }: { children?: ReactNode }): ReactNode {
  let end = 0;
  return Children.map(children, (child) => {
    if (!isValidElement<SeriesItemProps>(child)) return null;
    const { offset = 0, durationInFrames = Infinity } = child.props;
    // An offset moves all that follows too: after 30 frames, an item of 20 with offset -10 runs
    // from 20 to 40, and the next begins at 40. After an item without a length, `end` is Infinity
    // and later ones don't show.
    const from = end + offset;
    end = from + durationInFrames;
    return createElement(Sequence, { ...child.props, from });
  });
}
Series.Sequence = (props: SeriesItemProps): ReactNode => createElement(Sequence, props);

export function Loop({ times = Infinity, ...props }: SequenceProps & { durationInFrames: number; times?: number }) {
  // Frame 70 with rounds of 30 is in round 2, which began at 60, so the children see frame 10.
  const round = Math.floor(useCurrentFrame() / props.durationInFrames);
  return round < times ? createElement(Sequence, { ...props, from: round * props.durationInFrames }) : null;
}

interface FreezeProps {
  frame: number;
  active?: boolean | ((frame: number) => boolean);
  children?: ReactNode;
}

export function Freeze({ frame, active = true, children }: FreezeProps): ReactNode {
  const outer = useTimeline();
  const isActive = typeof active === "function" ? active(outer.frame) : active;
  // The provider is there in both cases, so the children keep their state when `active` switches.
  return createElement(Timeline, { value: isActive ? { ...outer, frame } : outer }, children);
}
