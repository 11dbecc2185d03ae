export type MarkdownLinkTarget = { kind: "external"; address: string } | { kind: "local"; path: string };

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the characters to keep out of a path.
const unsafe = /[\u0000-\u001f\u007f-\u009f]/;
const windowsDrive = /^[a-z]:[\\/]/i;
const windowsShare = /^\\\\[^\\/]+[\\/][^\\/]+/;
const posixRoot = /^\/(?!\/)/;

/** Where a link may lead: to a web page or to a file by its whole path; anything else is no link. */
export function parseMarkdownLinkTarget(text: string): MarkdownLinkTarget | undefined {
  const target = text.trim();
  if (target === "" || unsafe.test(target)) return undefined;
  if (/^https?:\/\//i.test(target)) {
    const address = URL.parse(target);
    return address?.hostname ? { kind: "external", address: address.href } : undefined;
  }
  const path = /^file:\/\//i.test(target) ? pathOfFileAddress(target) : target;
  if (path === undefined || ![windowsDrive, windowsShare, posixRoot].some((form) => form.test(path))) return undefined;
  return { kind: "local", path };
}

function pathOfFileAddress(text: string): string | undefined {
  const address = URL.parse(text);
  // The parser itself turns the host "localhost" into none.
  if (address?.host !== "" || address.username !== "") return undefined;
  let path: string;
  try {
    path = decodeURIComponent(address.pathname);
  } catch {
    return undefined;
  }
  if (unsafe.test(path)) return undefined;
  return /^\/[a-z]:\//i.test(path) ? path.slice(1).replaceAll("/", "\\") : path;
}
