// Timing and small sums. Like every scene, these follow the scene contract: no index in a variable, no randomness.

export const clamp = (value: number) => Math.min(1, Math.max(0, value));

export const mix = (from: number, to: number, share: number) => from + (to - from) * share;

/** From 0 to 1 while `t` runs from `start` to `end`. */
export const span = (t: number, start: number, end: number) => clamp((t - start) / (end - start));

/** Like `span`, slowing down. */
export const ease = (t: number, start: number, end: number) => 1 - (1 - span(t, start, end)) ** 3;

/** Like `span`, soft at both ends. */
export const glide = (t: number, start: number, end: number) => (1 - Math.cos(span(t, start, end) * Math.PI)) / 2;

/** Like `span`, overshooting a little. */
export function pop(t: number, start: number, length = 0.16) {
  const rest = span(t, start, start + length) - 1;
  return 1 + 2.7 * rest ** 3 + 1.7 * rest ** 2;
}

/** Swings between -1 and 1, once for each whole number. */
export const wave = (turns: number) => Math.sin(turns * Math.PI * 2);

/** A jolt at `start` that dies away. */
export const shake = (t: number, start: number) =>
  t < start ? 0 : wave((t - start) * 22) * (1 - span(t, start, start + 0.16));

/** The index of the current one of `count` items: it rests on each, then moves to the next. */
export function stepped(t: number, count: number) {
  const next = Math.floor(t * count) + 1;
  return Math.min(count - 1, next - 1 + glide(t, next / count - 0.06, next / count));
}

/** A number from 0 to 1 that depends on its arguments alone. */
export function noise(seed: number, salt = 0) {
  const value = Math.sin(seed * 127.1 + salt * 311.7 + 1) * 43758.5453;
  return value - Math.floor(value);
}

/** An offset within `range`, to either side. */
export const scatter = (seed: number, salt: number, range: number) => (noise(seed, salt) * 2 - 1) * range;

/** The point at `radius`, clockwise from the top. */
export const polar = (turns: number, radius: number) => ({ x: wave(turns) * radius, y: -wave(turns + 0.25) * radius });

/** The offset of item `index` in a centred row of `count`. */
export const spread = (index: number, count: number, gap: number) => (index - (count - 1) / 2) * gap;

/** The centre of cell `index` in a centred grid. */
export const cell = (index: number, columns: number, rows: number, width: number, height = width) => ({
  x: spread(index % columns, columns, width),
  y: spread(Math.floor(index / columns), rows, height),
});

export function pick<Item>(list: Item[], index: number) {
  return list.at(Math.floor(index) % list.length) as Item;
}

export const blend = (from: string, to: string, share: number) =>
  `color-mix(in oklab, ${from}, ${to} ${clamp(share) * 100}%)`;

export const fade = (color: string, opacity: number) => blend("transparent", color, opacity);

/** From 0 for black to 255 for white; the colour is in hex. */
export function lightness(color: string) {
  const channel = (start: number) => Number.parseInt(color.slice(start, start + 2), 16);
  return channel(1) * 0.3 + channel(3) * 0.59 + channel(5) * 0.11;
}

/** Black or white, whichever reads on a colour in hex. */
export const inkOn = (color: string) => (lightness(color) > 145 ? "#14120F" : "#FFFFFF");

export const glow = (color: string, size = 40) => `0 0 ${size / 3}px ${color}, 0 0 ${size}px ${color}`;

export const halo = (color: string) => `radial-gradient(closest-side, ${color}, transparent)`;

/** Path data through `count` + 1 points; `point` gets a share from 0 to 1. */
export const curve = (count: number, point: (share: number) => { x: number; y: number }) =>
  Array.from({ length: count + 1 }, (_, i) => point(i / count))
    .map(({ x, y }, i) => `${i ? "L" : "M"}${x.toFixed(1)} ${y.toFixed(1)}`)
    .join("");

/** The text with its first number counted up to `share`, in the writing that it has: "1,250.5", "12,5" or "1.250". */
export const counted = (text: string, share: number) =>
  text.replace(/\d+(?:[.,'’\u00a0\u202f]\d+)*/, (number) => {
    if (share >= 1) return number;
    // Three digits behind a mark are thousands, unless nothing but a zero stands before it.
    const [, mark = "", decimals = ""] = /^0([.,])(\d+)$/.exec(number) ?? /([.,])(\d{1,2}|\d{4,})$/.exec(number) ?? [];
    const [thousands = ""] = /\D/.exec(number.slice(0, number.length - decimals.length - mark.length)) ?? [];
    const sum = String(Math.round(Number(number.replace(/\D/g, "")) * share)).padStart(decimals.length + 1, "0");
    const whole = sum.length - decimals.length;
    return sum.slice(0, whole).replace(/\B(?=(?:\d{3})+$)/g, thousands) + mark + sum.slice(whole);
  });

/** The same for a chart's value, which has no other mark than its decimal point. */
export const countedValue = (value: number, share: number) =>
  (value * share).toFixed(`${value}`.split(".").at(1)?.length);
