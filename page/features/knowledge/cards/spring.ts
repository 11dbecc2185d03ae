/*
 * Animates cards with a damped spring for each of their values and writes the result into the
 * inline transform and opacity. `moveTo` sets a target and starts the frame loop if it rests; each
 * step advances the cards in the shared map and asks for another frame while one still moves.
 * `jumpTo` places a card at once, and a card stays in the map, and is written on each step, until
 * `forget` drops it.
 */
import { motionReduced } from "../../../conversation/text/streaming/reduced-motion.ts";

const LLM_WIKI_POPULAR_MOTION_KEYS = ["x", "y", "z", "rotateZ", "rotateX", "scale", "opacity"] as const;

/** Pixels, degrees and factors. */
export type MotionValues = Record<(typeof LLM_WIKI_POPULAR_MOTION_KEYS)[number], number>;

interface Motion {
  current: MotionValues;
  target: MotionValues;
  velocity: MotionValues;
}

const STIFFNESS = 280;
/**
 * Slightly below critical damping, which is 2·√280 ≈ 33.5 here, so a card passes its target by a
 * little before it settles.
 */
const DAMPING = 28;
const AT_REST = 0.05;
/** A late frame must not throw the cards. */
const MAX_STEP_SECONDS = 0.034;

const emptyLlmWikiPopularMotionValues = (): MotionValues => ({
  x: 0,
  y: 0,
  z: 0,
  rotateZ: 0,
  rotateX: 0,
  scale: 0,
  opacity: 0,
});

/** Moves cards towards their targets, on animation frames only while one of them moves. */
export function createSpring() {
  const motions = new Map<HTMLElement, Motion>();
  let isRunning = false;
  let lastStep = 0;

  function moveTo(card: HTMLElement, target: MotionValues): void {
    if (motionReduced()) {
      jumpTo(card, target);
      return;
    }
    // A new card rises and fades in.
    const motion = motions.get(card) ?? jumpTo(card, { ...target, y: target.y + 16, opacity: 0 });
    motion.target = target;
    if (!isRunning) requestAnimationFrame(stepLlmWikiPopularSpring);
    isRunning = true;
  }

  function jumpTo(card: HTMLElement, values: MotionValues): Motion {
    // `current` is copied because `advance` writes into it, while the caller's `target` is only
    // read.
    const motion = { current: { ...values }, target: values, velocity: emptyLlmWikiPopularMotionValues() };
    motions.set(card, motion);
    applyLlmWikiPopularMotion(card, values);
    return motion;
  }

  function stepLlmWikiPopularSpring(now: number): void {
    // The first step of a run has no earlier frame to measure from and counts as 16 ms.
    const seconds = lastStep ? Math.min((now - lastStep) / 1000, MAX_STEP_SECONDS) : 0.016;
    isRunning = false;
    for (const [card, motion] of motions) {
      if (advance(motion, seconds)) isRunning = true;
      applyLlmWikiPopularMotion(card, motion.current);
    }
    lastStep = isRunning ? now : 0;
    if (isRunning) requestAnimationFrame(stepLlmWikiPopularSpring);
  }

  return { moveTo, jumpTo, forget: (card: HTMLElement) => motions.delete(card) };
}

/** Returns true while any value still moves. */
function advance({ current, target, velocity }: Motion, seconds: number): boolean {
  let isMoving = false;
  for (const key of LLM_WIKI_POPULAR_MOTION_KEYS) {
    const gap = target[key] - current[key];
    // A new card starts 16 px below its place: a first step of 0.016 s gives a velocity of -16 ·
    // 280 · 0.016 · e^-0.448 ≈ -45.8 px/s and lifts it by about 0.73 px.
    velocity[key] = (velocity[key] + gap * STIFFNESS * seconds) * Math.exp(-DAMPING * seconds);
    current[key] += velocity[key] * seconds;
    // Both must be small, as a value that swings through its target has no gap but still has
    // speed. Snapping it then lets the loop end.
    if (Math.abs(gap) > AT_REST || Math.abs(velocity[key]) > AT_REST) {
      isMoving = true;
    } else {
      current[key] = target[key];
      velocity[key] = 0;
    }
  }
  return isMoving;
}

function applyLlmWikiPopularMotion({ style }: HTMLElement, values: MotionValues): void {
  const { x, y, z, rotateZ, rotateX, scale, opacity } = values;
  style.transform = `translate3d(calc(-50% + ${x}px), ${y}px, ${z}px) rotateZ(${rotateZ}deg) rotateX(${rotateX}deg) scale(${scale})`;
  style.opacity = String(opacity);
}
