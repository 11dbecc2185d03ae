// Rules that name web hosts: "a.b" covers a.b and every host below it, "*.a.b" only those below.

/** The network rules of the Security Center. */
export interface NetworkRules {
  /** Every host that `allow` does not name is blocked. */
  blockAll: boolean;
  /** These hosts can be reached whatever the rest says. */
  allow: readonly string[];
  deny: readonly string[];
}

/** As addresses carry it: a name in another script is kept as the user wrote it. */
export function asciiDomain(domain: string): string {
  if (!/\P{ASCII}/u.test(domain)) return domain;
  return domain.replace(/^[^\s/?#:@\\]+/, (name) => URL.parse(`http://${name}`)?.hostname ?? name);
}

export function securityDomainMatches(hostName: string, writtenRule: string): boolean {
  const rule = asciiDomain(writtenRule);
  // A host can be written with a final dot and is still the same.
  const host = hostName.toLowerCase().replace(/\.$/, "");
  return rule.startsWith("*.") ? host.endsWith(rule.slice(1)) : host === rule || host.endsWith(`.${rule}`);
}

/** The domain of a source on the web: its host without "www."; empty when the address names none. */
export function domainFromUrl(address: string): string {
  return bareDomain(URL.parse(address)?.hostname ?? "");
}

/** Whether the domain of a source falls under a rule that a user or a model wrote for a search. */
export function matchesDomainRule(domain: string, rule: string): boolean {
  return securityDomainMatches(domain, bareDomain(rule));
}

function bareDomain(host: string): string {
  return host
    .trim()
    .toLowerCase()
    .replace(/\.$/, "")
    .replace(/^www\.(?=.*\.)/, "");
}
