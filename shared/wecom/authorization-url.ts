const authorizationHosts = ["work.weixin.qq.com", "open.work.weixin.qq.com"];

/** True for a link that may be stored, shown or opened as a WeCom authorization. */
export function isWecomAuthorizationUrl(value: unknown): value is string {
  if (typeof value !== "string" || value.length > 8192 || /[\s\p{Cc}]/u.test(value)) return false;
  const url = URL.parse(value);
  // `host` holds the port, unless that is the default one.
  return (
    url?.protocol === "https:" && url.username === "" && url.password === "" && authorizationHosts.includes(url.host)
  );
}
