/** Maps progress from 0 to 1 to eased progress. */
export type Curve = (t: number) => number;

/**
 * Finds by bisection the parameter at which the curve's x equals t, then returns its y there. This
 * needs x to rise steadily, so x1 and x2 must lie from 0 to 1.
 */
function bezier(x1: number, y1: number, x2: number, y2: number): Curve {
  const along = (s: number, first: number, second: number) =>
    3 * (1 - s) ** 2 * s * first + 3 * (1 - s) * s ** 2 * second + s ** 3;
  return (t) => {
    if (t <= 0 || t >= 1) return t <= 0 ? 0 : 1;
    let [low, high] = [0, 1];
    // Takes 24 halvings.
    while (high - low > 1e-7) {
      const middle = (low + high) / 2;
      if (along(middle, x1, x2) < t) low = middle;
      else high = middle;
    }
    return along(low, y1, y2);
  };
}

/** Each hop as its end, its middle and its lowest height; the times are in parts of 2.75. */
const HOPS = [
  [1, 0, 0],
  [2, 1.5, 0.75],
  [2.5, 2.25, 0.9375],
  [Infinity, 2.625, 0.984375],
] as const;

/**
 * At t = 0.5 the time is 1.375, in the second hop: 0.125 squared plus 0.75 gives 0.765625. At t =
 * 1 the last hop gives exactly 1.
 */
function bounce(t: number): number {
  const [, middle, lowest] = HOPS.find(([end]) => t * 2.75 < end) ?? HOPS[3];
  return (t * 2.75 - middle) ** 2 + lowest;
}

const curves = {
  linear: (t) => t,
  ease: bezier(0.42, 0, 1, 1),
  quad: (t) => t ** 2,
  cubic: (t) => t ** 3,
  sin: (t) => 1 - Math.cos((t * Math.PI) / 2),
  circle: (t) => 1 - Math.sqrt(Math.max(0, 1 - t ** 2)),
  // The formula alone would start at 2 to the power of -10, not at 0.
  exp: (t) => (t <= 0 ? 0 : 2 ** (10 * (t - 1))),
  bounce,
  step0: (t) => (t > 0 ? 1 : 0),
  step1: (t) => (t >= 1 ? 1 : 0),
} satisfies Record<string, Curve>;

export const Easing = {
  ...curves,
  bezier,
  poly(power: number): Curve {
    return (t) => t ** power;
  },
  back(overshoot = 1.70158): Curve {
    // Negative at first: about -0.088 at t = 0.5.
    return (t) => t ** 2 * ((overshoot + 1) * t - overshoot);
  },
  elastic(bounciness = 1): Curve {
    return (t) => 1 - Math.cos((t * Math.PI) / 2) ** 3 * Math.cos(t * bounciness * Math.PI);
  },
  in: (curve: Curve): Curve => curve,
  out(curve: Curve): Curve {
    return (t) => 1 - curve(1 - t);
  },
  // With quad, 0.25 gives 0.125 and 0.75 gives 0.875.
  inOut(curve: Curve): Curve {
    return (t) => (t < 0.5 ? curve(t * 2) / 2 : 1 - curve((1 - t) * 2) / 2);
  },
};
