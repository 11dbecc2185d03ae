const trackingParameter = /^(?:utm_.*|fbclid|gclid|ref|ref_src|source|spm)$/i;

/** One form for all addresses of a page: without its fragment, what tracks the reader and a final slash. */
export function normalizeCanonicalUrl(address: string): string {
  const url = URL.parse(address);
  if (!url) return address.trim();
  url.hash = "";
  for (const name of new Set(url.searchParams.keys())) {
    if (trackingParameter.test(name)) url.searchParams.delete(name);
  }
  return url.search || url.pathname === "/" ? url.href : url.href.replace(/\/$/, "");
}
