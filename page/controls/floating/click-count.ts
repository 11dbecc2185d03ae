/**
 * Counts the quick clicks in one place, for as long as they go on: the browser begins again after three. The map's frame
 * gets this function as text, so it uses nothing from outside itself.
 */
export function countClicks(): (event: MouseEvent) => number {
  let earlier = 0;
  let last: MouseEvent | undefined;
  const follow = (event: MouseEvent) => {
    if (event.detail === 1) {
      const isFourth = last?.detail === 3 && event.timeStamp - last.timeStamp < 500;
      const isThere = last && Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY) < 5;
      earlier = isFourth && isThere ? earlier + 3 : 0;
    }
    last = event;
  };
  addEventListener("mousedown", follow, true);
  return ({ detail }) => detail && earlier + detail;
}
