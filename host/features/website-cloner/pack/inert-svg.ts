/**
 * A drawing in a page runs no scripts, but the published site also serves it by itself: there, a stranger's script would
 * run as the user's own site. Here it becomes a description, which nothing runs or shows.
 */
export function withoutScripts(svg: Buffer): Buffer {
  const text = svg.toString();
  const inert = text
    // "&#106;" would hide a letter from the rules below.
    .replace(/&#(?:x0*([\da-f]{2})|0*(\d{2,3}));/gi, (written, hex: string | undefined, decimal: string) => {
      const sign = String.fromCharCode(hex ? Number.parseInt(hex, 16) : Number(decimal));
      return /[\w:]/.test(sign) ? sign : written;
    })
    .replace(/(<\/?(?:[\w-]+:)?)script\b/gi, "$1desc")
    // A page in a frame can be written into its attribute.
    .replace(/(\s)(?=(?:on[a-z]+|srcdoc)\s*=)/gi, "$1data-")
    .replace(/javascript:/gi, "inert:");
  return inert === text ? svg : Buffer.from(inert);
}
