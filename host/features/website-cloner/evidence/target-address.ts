const explicitAddress = /https?:\/\/[^\s，。"'“”‘’<>]+/i;
const label = String.raw`[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?`;
/** "Next.js" and "index.html" look like domains. */
const fileName = String.raw`[\w.-]*\.(?:html?|md|txt|json|[jt]sx?|css|png|jpe?g|pdf)(?!\.?[\w/-])`;
const bareDomain = new RegExp(
  String.raw`(?<=^|[\s(,，：\p{sc=Han}])(?!${fileName})${label}(?:\.${label})+(?:/[^\s，。"'“”‘’<>)]*)?`,
  "iu",
);

const withoutClosingMarks = (text: string) => text.trim().replace(/[),.;，。]+$/, "");

export function normalizeWebsiteClonerUrlCandidate(candidate: string): string | null {
  const text = withoutClosingMarks(candidate);
  const address = URL.parse(/^https?:\/\//i.test(text) ? text : `https://${text}`);
  if (!address?.hostname.includes(".")) return null;
  // Elsewhere "/tea" and "/tea/" can be two pages.
  return address.href === `${address.origin}/` ? address.origin : address.href;
}

/** The address of the site that a prompt asks for. */
export function extractWebsiteClonerUrl(prompt: string): string | null {
  // Chinese goes on without a space, as in "https://tea.example这个网站".
  const explicit = explicitAddress
    .exec(prompt)?.[0]
    .replace(/(?<=^https?:\/\/[\w.:-]*\w)\p{sc=Han}.*|[！？；、）].*/iu, "");
  const normalized = explicit && normalizeWebsiteClonerUrlCandidate(explicit);
  if (normalized) return normalized;
  const bare = bareDomain.exec(prompt)?.[0];
  if (bare) return normalizeWebsiteClonerUrlCandidate(bare);
  return explicit ? withoutClosingMarks(explicit) : null;
}
