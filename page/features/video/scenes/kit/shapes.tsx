// The shapes that scenes are built from.
import { type CSSProperties, Fragment, type ReactNode } from "react";
import { useClip } from "./clip.tsx";
import { cell, curve, fade, mix, noise, polar, spread } from "./motion.ts";

/** `x` and `y` lead from the parent's centre to the shape's centre. */
export interface Place {
  x?: number;
  y?: number;
  /** In degrees. */
  turn?: number;
  scale?: number;
  opacity?: number;
  /** Further transforms, such as those in depth. */
  tilt?: string;
  css?: CSSProperties;
}

/**
 * `left` and `top` put the shape's corner on the parent's centre, and the translation takes off a
 * share of the shape's own size: at `x` 100, a shape 200px wide moves by 100 - 100 = 0 and so has
 * its centre 100px to the right. An `anchor` of 0 would put its left edge on `x` instead. Turn and
 * scale come after the shift, so they leave the place as it is. `css` is spread last and can
 * replace any of these, even the whole transform.
 */
export const placed = (
  { x = 0, y = 0, turn = 0, scale = 1, opacity, tilt = "", css }: Place,
  anchor = 50,
): CSSProperties => ({
  position: "absolute",
  left: "50%",
  top: "50%",
  transform: `translate(calc(${x}px - ${anchor}%), calc(${y}px - 50%)) ${tilt} rotate(${turn}deg) scale(${scale})`,
  opacity,
  ...css,
});

export interface BoxProps extends Place {
  w?: number;
  h?: number;
  fill?: string;
  r?: number | string;
  line?: string;
  lineWidth?: number;
  shadow?: string;
  /** Hides what sticks out. */
  crop?: boolean;
  /** A clip path. */
  cut?: string;
  children?: ReactNode;
}

/** Without `w` it fills its parent; without `h` it is a square. */
export function Box({ w, h = w, fill, r, line, lineWidth = 4, shadow, crop, cut, children, ...place }: BoxProps) {
  // `??` keeps a width of 0, and `border-box` keeps the border within `w` and `h`. With neither
  // size given, both fall back to 100%.
  const look: CSSProperties = {
    width: w ?? "100%",
    height: h ?? "100%",
    boxSizing: "border-box",
    background: fill,
    borderRadius: r,
    border: line && `${lineWidth}px solid ${line}`,
    boxShadow: shadow,
    overflow: crop ? "hidden" : undefined,
    clipPath: cut,
  };
  return <div style={{ ...look, ...placed(place) }}>{children}</div>;
}

/**
 * The defaults stand before the props here and in `Card`, so a caller can replace them; a prop
 * passed as undefined removes the default too.
 */
export const Dot = (props: BoxProps) => <Box r="50%" {...props} />;

export const SHADOW = "0 24px 60px #00000033";

export const Card = (props: BoxProps) => <Box fill={useClip().c.panel} r={36} shadow={SHADOW} {...props} />;

/** A group whose children are placed in depth. */
export const Solid = (props: BoxProps) => <Box {...props} css={{ transformStyle: "preserve-3d", ...props.css }} />;

/**
 * Perspective acts on the children of the element that carries it, hence the outer box. By the
 * rules of CSS, `crop`, `cut` or an opacity below 1 flattens the depth of the children.
 */
export const Space = (props: BoxProps) => (
  <Box css={{ perspective: 1800 }}>
    <Solid {...props} />
  </Box>
);

/** A flat group that is tilted as a whole. It draws far faster than a `Space`. */
export const Plane = (props: BoxProps) => (
  <Box css={{ perspective: 1800 }}>
    <Box {...props} />
  </Box>
);

/**
 * The index is the key, so `draw` needs to set none. State inside a drawn item belongs to its
 * position, not to the item, if the list is reordered.
 */
export function each<Item>(list: Item[], draw: (item: Item, index: number) => ReactNode) {
  return list.map((item, index) => <Fragment key={index}>{draw(item, index)}</Fragment>);
}

export const times = (count: number, draw: (index: number) => ReactNode) =>
  each(Array.from({ length: count }), (_, index) => draw(index));

interface PathProps extends Place {
  d: string;
  color?: string;
  width?: number;
  fill?: string;
  /** How much of the line is drawn, from 0 to 1. */
  drawn?: number;
}

/** The origin of `d` is the parent's centre. */
export function Path({ d, fill = "none", color = "none", width = 8, drawn = 1, ...place }: PathProps) {
  // The view box maps one unit to one pixel and puts 0,0 in the middle of a tiny svg, from which
  // the path overflows. As `pathLength` is 1, `drawn` 0.25 gives a dash over the first quarter and
  // a gap of 2 that outlasts the rest. At 0 the stroke is dropped, because round caps would still
  // leave a dot.
  return (
    <svg aria-hidden="true" viewBox="-1 -1 2 2" width={2} height={2} overflow="visible" style={placed(place)}>
      <path
        d={d}
        fill={fill}
        stroke={drawn > 0 ? color : "none"}
        strokeWidth={width}
        strokeLinecap="round"
        strokeLinejoin="round"
        pathLength={1}
        strokeDasharray={drawn < 1 ? `${drawn} 2` : undefined}
      />
    </svg>
  );
}

export const arc = (radius: number, from = 0, to = 1) => curve(72, (share) => polar(mix(from, to, share), radius));

/**
 * Even steps lie on `outer`, odd ones on `inner`: with 5 points, a share of 0.3 is step 3 and goes
 * inside. Without the rounding, a fraction left by floating point would count as odd.
 */
export const star = (points: number, outer: number, inner: number) =>
  `${curve(points * 2, (share) => polar(share, Math.round(share * points * 2) % 2 ? inner : outer))}Z`;

export const Tick = ({ color, drawn = 1, ...place }: Place & { color: string; drawn?: number }) => (
  <Path d="M-22 2L-7 17L23 -16" width={10} color={color} drawn={drawn} {...place} />
);

/**
 * The path starts at its tip, so `x` and `y` lead to the tip, and turning or scaling leaves it
 * there.
 */
export const Cursor = ({ color, ...place }: Place & { color: string }) => (
  <Path d="M0 0L26 86L43 49L82 36Z" fill={color} color="#FFFFFF" width={6} {...place} />
);

/** Four corners of a frame. */
export const Brackets = ({ w, h, color, ...place }: Place & { w: number; h: number; color: string }) =>
  times(4, (i) => {
    // For a corner at -200,-100 the line runs from -200,-20 up to the corner and then 80 to the
    // right, so both arms point into the frame.
    const { x, y } = cell(i, 2, 2, w, h);
    return <Path d={`M${x} ${y - Math.sign(y) * 80}V${y}h${-Math.sign(x) * 80}`} color={color} width={14} {...place} />;
  });

/**
 * The transparent stop at 0 is moved up to the 2px stop before it, which gives each line a hard
 * edge.
 */
export const ruled = (color: string, size = 80) =>
  `linear-gradient(${color} 2px, transparent 0) center / ${size}px ${size}px, linear-gradient(90deg, ${color} 2px, transparent 0) center / ${size}px ${size}px`;

export const dotted = (color: string, size = 48, radius = 3) =>
  `radial-gradient(${color} ${radius}px, transparent ${radius + 1}px) center / ${size}px ${size}px`;

export const Rays = ({ color, ...place }: Place & { color: string }) => (
  <Box w={2400} fill={`repeating-conic-gradient(${color} 0 7.5deg, transparent 0 15deg)`} {...place} />
);

/** Grey lines in place of a paragraph. */
export function Copy({ w, lines, gap = 44, ...place }: Place & { w: number; lines: number; gap?: number }) {
  const fill = fade(useClip().c.ink, 0.16);
  return (
    <Box {...place}>
      {times(lines, (i) => {
        // The shift keeps the left edges flush: with `w` 400 and a noise of 0.5 the length is 310
        // and `x` is -45, so the line starts at -45 - 155 = -200, which is -w / 2.
        const length = w * (1 - noise(i, w) * 0.45);
        return <Box x={(length - w) / 2} y={spread(i, lines, gap)} w={length} h={gap * 0.4} r={20} fill={fill} />;
      })}
    </Box>
  );
}

/**
 * The dots are measured from the top left corner, then converted to offsets from the centre: at
 * `w` 800 they sit at -350, -310 and -270. The children come later and so lie over them.
 */
export const Window = ({ w, h, children, ...box }: BoxProps & { w: number; h: number }) => (
  <Card w={w} h={h} crop {...box}>
    {each(["#FF6259", "#FFBF2F", "#29CE42"], (fill, i) => (
      <Dot x={50 + i * 40 - w / 2} y={48 - h / 2} w={24} fill={fill} />
    ))}
    {children}
  </Card>
);
