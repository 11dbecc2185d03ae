/*
 * Plays an OAuth server with PKCE: a consent page hands out codes, and the token route trades a
 * code or a refresh token for new tokens. Consent requests wait under their code, and granted
 * scopes under their refresh token, both in memory. Access tokens go into the caller's set, which
 * is how the API learns of them. The behaviour is read at each request, so a change to it counts
 * from the next one on.
 */
import { createHash, randomUUID } from "node:crypto";
import type { Routes } from "./answers.ts";

export interface OAuthBehaviour {
  tokenLifetimeSeconds: number;
  /** What the user leaves out of the requested scopes. */
  withheldScopes: string[];
}

/** A code and a refresh token work once. `accessTokens` gets every token that the API is to accept. */
export function oauthRoutes(behaviour: OAuthBehaviour, accessTokens: Set<string>): Routes {
  const codes = new Map<string, URLSearchParams>();
  const scopesByRefreshToken = new Map<string, string[]>();

  function issue(scopes: string[]): Response {
    const [access_token, refresh_token] = [`access-${randomUUID()}`, `refresh-${randomUUID()}`];
    accessTokens.add(access_token);
    scopesByRefreshToken.set(refresh_token, scopes);
    // Without the offline_access scope this is false, and spreading false adds no field, so the
    // client gets no refresh token.
    const renewal = scopes.includes("offline_access") && { refresh_token };
    const expires_in = behaviour.tokenLifetimeSeconds;
    return Response.json({ access_token, ...renewal, expires_in, scope: scopes.join(" "), token_type: "bearer" });
  }

  function redeem(form: URLSearchParams): string[] | undefined {
    // The code is used up before anything is checked, so a failed attempt can't be repeated with
    // it.
    const asked = take(codes, form.get("code"));
    const challenge = createHash("sha256")
      .update(form.get("code_verifier") ?? "")
      .digest("base64url");
    // For an unknown code `asked` is undefined, which equals neither a string nor the null of a
    // missing field, so the comparison fails without a test of its own.
    const isSameClient = ["client_id", "redirect_uri"].every((name) => asked?.get(name) === form.get(name));
    if (!isSameClient || asked?.get("code_challenge") !== challenge) return undefined;
    // With offline_access withheld, "account:read offline_access" becomes just account:read, and
    // `issue` then leaves the refresh token out.
    return (asked.get("scope") ?? "").split(" ").filter((scope) => !behaviour.withheldScopes.includes(scope));
  }

  return {
    "GET /oauth2/auth"({ url }) {
      const asked = new URL(url).searchParams;
      const redirect = asked.get("redirect_uri") ?? "";
      if (
        asked.get("code_challenge_method") !== "S256" ||
        !/^http:\/\/localhost:\d+\/oauth\/callback$/.test(redirect)
      ) {
        return Response.json({ error: "invalid_request" }, { status: 400 });
      }
      const code = randomUUID();
      // The whole query is kept, because `redeem` compares the client, the redirect address and
      // the challenge with it later.
      codes.set(code, asked);
      const link = (id: string, label: string, answer: Record<string, string>) =>
        `<a id="${id}" href="${redirect}?${new URLSearchParams({ ...answer, state: asked.get("state") ?? "" })}">${label}</a>`;
      const page = `<!DOCTYPE html><meta charset="utf-8"><title>练习授权</title>
        <body style="font:18px/2 system-ui;text-align:center;margin-top:20vh"><h1>练习用的 Cloudflare</h1>
        <p>它只在这台电脑上运行，不会连接真实账号。</p>
        <p>${link("allow", "允许", { code })} · ${link("deny", "拒绝", { error: "access_denied" })}</p>`;
      return new Response(page, { headers: { "content-type": "text/html; charset=utf-8" } });
    },
    "POST /oauth2/token"(_, body) {
      const form = new URLSearchParams(body.toString());
      const isRenewal = form.get("grant_type") === "refresh_token";
      const scopes = isRenewal ? take(scopesByRefreshToken, form.get("refresh_token")) : redeem(form);
      // An empty list is truthy, so a user who withholds all scopes still gets tokens, while an
      // unknown or used code or refresh token is refused.
      return scopes ? issue(scopes) : Response.json({ error: "invalid_grant" }, { status: 400 });
    },
    "POST /oauth2/revoke"(_, body) {
      take(scopesByRefreshToken, new URLSearchParams(body.toString()).get("token"));
      return new Response();
    },
  };
}

/**
 * A missing key is looked up as the empty string, which neither map holds, since their keys are
 * generated.
 */
function take<Value>(map: Map<string, Value>, key: string | null): Value | undefined {
  const value = map.get(key ?? "");
  map.delete(key ?? "");
  return value;
}

/** Plays the user who presses a button of the consent page. Returns what the browser gets from the callback. */
export async function answerConsentPage(address: string, choice: "allow" | "deny"): Promise<Response> {
  const page = await (await fetch(address)).text();
  return fetch(new RegExp(`id="${choice}" href="([^"]+)"`).exec(page)?.[1] ?? "");
}
