const PRIVATE_ENDINGS = /(?:^|\.)(?:localhost|local|internal|test|invalid|home)$/;

/** The index may name any picture, but only on a host that looks public, over plain HTTPS. */
export function publicImageUrl(value: unknown): URL {
  const url = typeof value === "string" && value.length <= 8192 ? URL.parse(value) : null;
  const isPlain = url?.protocol === "https:" && !url.username && !url.password && !url.hash && !url.port;
  if (isPlain && isPublicHost(url.hostname)) return url;
  throw new Error("library_reference_url_invalid");
}

function isPublicHost(host: string): boolean {
  return (
    /^[a-z0-9][a-z0-9.-]*[a-z0-9]$/.test(host) &&
    host.includes(".") &&
    !/^[\d.]+$/.test(host) &&
    !PRIVATE_ENDINGS.test(host)
  );
}
