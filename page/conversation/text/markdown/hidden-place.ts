const writtenAddress = /(?:https?:\/\/|www\.)\S+/i;
/** A name such as "example.com/a", but not "Node.js". */
const bareAddress = /^(?:[\p{L}\p{N}-]+\.)+(?!(?:js|ts|md|py|sh|rs)\b)\p{L}{2,}(?::\d+)?(?:[/?#]\S*)?$/iu;

/** The host to which a link leads when its words are the address of another one. */
export function placeHiddenBy(label: string, address: string): string | undefined {
  // Invisible characters would keep the words from being read as an address.
  const words = label.replace(/\p{Cf}/gu, "").trim();
  const written = writtenAddress.exec(words)?.[0] ?? bareAddress.exec(words)?.[0];
  const told = written && URL.parse(/^https?:/i.test(written) ? written : `https://${written}`)?.hostname;
  const { host, hostname } = new URL(address);
  if (!told) return undefined;
  const toldSite = told.replace(/^www\./, "");
  return hostname === toldSite || hostname.endsWith(`.${toldSite}`) ? undefined : host;
}
