/*
 * Keeps one guard per reason and shows the desktop a single joint guard.
 */
import type { HostDesktop } from "../host-desktop.ts";

type MayQuit = () => Promise<boolean>;

/** Makes the desktop's one guard of the guards of several subjects. */
export function joinQuitGuards(guardQuit: (mayQuit: MayQuit | null) => void): HostDesktop["guardQuit"] {
  const guards = new Map<string, MayQuit>();
  async function mayQuit(): Promise<boolean> {
    // Guards are asked in turn, and the first refusal spares the rest.
    for (const guard of guards.values()) if (!(await guard())) return false;
    return true;
  }
  return (reason, guard) => {
    if (guard) guards.set(reason, guard);
    else guards.delete(reason);
    // Null removes the joint guard once none are left.
    guardQuit(guards.size > 0 ? mayQuit : null);
  };
}
