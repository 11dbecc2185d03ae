/** How much of something is done, as a text tells it: "3/8". */
export interface Count {
  done: number;
  total: number;
}

/** Dates, paths and addresses hold slashes between digits as well. */
const count = /(?<![\w./\\-])(\d+)\s*\/\s*(\d+)(?![\w/\\-]|\.\w)/g;

export const firstCount = (text: string): Count | null => readCount([...text.matchAll(count)][0]);

export const lastCount = (text: string): Count | null => readCount([...text.matchAll(count)].at(-1));

/** Nothing out of nothing is no count. */
function readCount(match: RegExpExecArray | undefined): Count | null {
  const [done, total] = [Number(match?.[1]), Number(match?.[2])];
  return total > 0 ? { done: Math.min(done, total), total } : null;
}
