import type { BoardRoom, ProfessionalCanvas } from "../rooms.ts";

export function openBoard(_canvas: ProfessionalCanvas): BoardRoom {
  const notBuilt = () => {
    throw new Error("The board is not built yet.");
  };
  return { update() {}, arrange: notBuilt, addShot: notBuilt, reveal() {}, dispose() {} };
}
