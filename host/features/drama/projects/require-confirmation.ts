/** Before whatever can't be undone. */
export function requireConfirmation(confirmed: boolean): void {
  if (confirmed !== true) throw new Error("Deletion requires explicit confirmation");
}
