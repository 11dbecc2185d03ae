/**
 * Stands between the studio and the desk, which lies at "/" of the same address. Only the studio knows the nonce of a load,
 * and only messages with it pass.
 */
export const bridgePage = `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>3D 导演台</title>
<style>
  html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0; }
</style>
<iframe title="3D 导演台" allow="clipboard-write; fullscreen"></iframe>
<script>
  const query = new URLSearchParams(location.search);
  const bridgeNonce = query.get("nonce");
  const parentOrigin = query.get("parentOrigin");
  const desk = document.querySelector("iframe");
  addEventListener("message", ({ source, origin, data }) => {
    if (source === desk.contentWindow && origin === location.origin) {
      parent.postMessage({ bridgeNonce, message: data }, parentOrigin);
    } else if (source === parent && origin === parentOrigin && data?.bridgeNonce === bridgeNonce) {
      desk.contentWindow.postMessage(data.message, location.origin);
    }
  });
  const shown = new URLSearchParams();
  for (const name of ["instanceId", "theme"]) shown.set(name, query.get(name) ?? "");
  desk.src = "/?" + shown;
</script>
</html>
`;
