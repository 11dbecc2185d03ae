/** Serves the icon of a site that has none of its own; empty for no such service, and then nothing asks for one. */
export const siteIconServiceHost: string = "";

/** The web page that a text names, without a user name or password in its address; null for all but web pages. */
export function normalizedWebSourceUrl(text: string): URL | null {
  const address = URL.parse(text.trim());
  if (address?.protocol !== "https:" && address?.protocol !== "http:") return null;
  address.username = "";
  address.password = "";
  return address;
}
