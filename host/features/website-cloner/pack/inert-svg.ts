/**
 * A drawing in a page runs no scripts, but the published site also serves it by itself: there, a stranger's script would
 * run as the user's own site. Here it becomes a description, which nothing runs or shows.
 */
export function withoutScripts(svg: Buffer): Buffer {
  const text = svg.toString();
  const inert = text
    .replace(/(<\/?(?:[\w-]+:)?)script\b/gi, "$1desc")
    .replace(/(\s)(?=on[a-z]+\s*=)/gi, "$1data-")
    .replace(/javascript:/gi, "inert:");
  return inert === text ? svg : Buffer.from(inert);
}
