import { createSignal } from "../../../shared/signal.ts";
import type { Power } from "../../desktop-runtime.ts";

const interval = 5_000;

/** Node hears nothing of the machine's sleep; a timer that comes far too late tells of it. */
export function watchPower(): Power {
  const resumed = createSignal();
  let last = Date.now();
  setInterval(() => {
    const now = Date.now();
    if (now - last > 4 * interval) resumed.emit();
    last = now;
  }, interval).unref();
  return { resumed };
}
