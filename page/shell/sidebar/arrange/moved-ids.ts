// Moving one id within a list. Nothing comes back when nothing would move.

/** Puts an id immediately before the target. */
export function moveIdBefore(ids: readonly string[], dragged: string, target: string): string[] | undefined {
  return moveId(ids, dragged, target, false);
}

/** Gives an id the target's place: what lay between moves up or down by one. */
export function moveIdToDropTarget(ids: readonly string[], dragged: string, target: string): string[] | undefined {
  return moveId(ids, dragged, target, ids.indexOf(dragged) < ids.indexOf(target));
}

export function promoteId(ids: readonly string[], id: string): string[] | undefined {
  return ids[0] === undefined ? undefined : moveIdBefore(ids, id, ids[0]);
}

function moveId(ids: readonly string[], dragged: string, target: string, after: boolean): string[] | undefined {
  if (dragged === target || !ids.includes(dragged) || !ids.includes(target)) return;
  const moved = ids.filter((id) => id !== dragged);
  moved.splice(moved.indexOf(target) + (after ? 1 : 0), 0, dragged);
  return moved;
}
