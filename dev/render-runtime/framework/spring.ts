interface SpringConfig {
  mass?: number;
  stiffness?: number;
  damping?: number;
  /** Stops at the target instead of swinging past it. */
  overshootClamping?: boolean;
}

interface SpringOptions {
  frame: number;
  fps: number;
  config?: SpringConfig;
  from?: number;
  to?: number;
  delay?: number;
  /** Stretches the motion so that it comes to rest after this many frames. */
  durationInFrames?: number;
  durationRestThreshold?: number;
  reverse?: boolean;
}

const LONGEST_SECONDS = 60;

/**
 * Where a damped mass is on its way from 0 to 1. Damping beyond the critical one counts as critical: scenes write
 * `damping: 200` for "no bounce", not for a crawl.
 */
function position(seconds: number, { mass = 1, stiffness = 100, damping = 10 }: SpringConfig): number {
  const frequency = Math.sqrt(stiffness / mass);
  const ratio = damping / (2 * Math.sqrt(stiffness * mass));
  const phase = frequency * Math.max(0, seconds);
  if (ratio >= 1) return 1 - Math.exp(-phase) * (1 + phase);
  const swing = Math.sqrt(1 - ratio ** 2);
  return 1 - Math.exp(-ratio * phase) * (Math.cos(swing * phase) + (ratio / swing) * Math.sin(swing * phase));
}

/** The number of frames after which a spring stays within the threshold of its target. */
export function measureSpring(options: { fps: number; config?: SpringConfig; threshold?: number }): number {
  const { fps, config = {}, threshold = 0.005 } = options;
  let rest = 0;
  for (let frame = 0; frame < rest + fps && frame < LONGEST_SECONDS * fps; frame++) {
    if (Math.abs(1 - position(frame / fps, config)) >= threshold) rest = frame + 1;
  }
  return rest;
}

export function spring(options: SpringOptions): number {
  const { fps, config = {}, from = 0, to = 1, delay = 0, durationInFrames, reverse } = options;
  const natural = () => measureSpring({ fps, config, threshold: options.durationRestThreshold });
  const elapsed = options.frame - delay;
  const frame = reverse ? (durationInFrames ?? natural()) - elapsed : elapsed;
  if (durationInFrames !== undefined && frame >= durationInFrames) return to;

  const progress = position((durationInFrames ? (frame * natural()) / durationInFrames : frame) / fps, config);
  return from + (to - from) * (config.overshootClamping ? Math.min(progress, 1) : progress);
}
