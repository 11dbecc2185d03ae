const siteOf = (address: string) => URL.parse(address)?.hostname.replace(/^www\./, "");

/** A leading "www." makes no other site. */
export const isSameSite = (address: string, other: string): boolean => siteOf(address) === siteOf(other);
