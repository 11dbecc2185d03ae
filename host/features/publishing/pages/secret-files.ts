// What people keep beside a site and must not publish with it: keys, tokens and passwords.
import { open } from "node:fs/promises";
import { extname } from "node:path";
import { webTypes } from "../../../core/http/web-types.ts";

const secretNames = [
  /^\.(?:env|dev\.vars|npmrc|yarnrc|pypirc|netrc|pgpass|my\.cnf|htpasswd|git-credentials|dockercfg|s3cfg|boto|vault-token)(?:\.|$)/,
  /^\.(?:ssh|gnupg|aws|azure|kube|docker|gcloud|terraform|password-store)$/,
  /^\.(?:bash|zsh|python|psql|mysql|node_repl)_history$/,
  /^_netrc$/,
  /^id_(?:rsa|dsa|ecdsa|ed25519)(?!.*\.pub$)/,
  /\.(?:env|p12|pfx|jks|keystore|ppk|p8|kdbx?|ovpn|tfstate|tfvars)(?:\.(?:json|backup|bak|old))?$/,
  /^(?:aws[_-]?)?credentials?\.(?:json|ya?ml|toml|ini|csv|txt|xml|bak)$/,
  /^(?:client[_-]secrets?|service[_-]?account|secrets?|passwords?)(?:[_.-].*)?\.(?:json|ya?ml|toml|ini|csv|txt|env)$/,
  /^(?:service[_-]?account|.*firebase-adminsdk).*\.json$/,
  /^(?:wp-config\.php|local\.settings\.json|master\.key)$/,
];

/** True for the usual name of a file or folder that holds secrets. */
export const isSecretName = (name: string): boolean => secretNames.some((pattern) => pattern.test(name.toLowerCase()));

const MAX_SEARCHED_BYTES = 16 * 1024 * 1024;
const keyStart = /-----BEGIN (?:[A-Z0-9]+ ){0,3}PRIVATE KEY(?: BLOCK)?-----/g;
/** A text about keys only shows the beginning of one, and a program that reads them only the line above. */
const keyItself = /^[^"'`(){}<>]{0,300}?[A-Za-z0-9+/]{50}/;

/** True for a file with a private key in it, whatever its name. */
export async function holdsPrivateKey(path: string): Promise<boolean> {
  if (/^(?:image\/(?!svg)|video|audio|font)/.test(webTypes[extname(path).toLowerCase()] ?? "")) return false;
  await using file = await open(path);
  const { size } = await file.stat();
  const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(size, MAX_SEARCHED_BYTES)));
  const bytes = buffer.subarray(0, bytesRead);
  if (!bytes.includes("PRIVATE KEY")) return false;
  const text = bytes.toString("latin1");
  return [...text.matchAll(keyStart)].some(({ 0: start, index }) =>
    keyItself.test(text.slice(index + start.length, index + start.length + 400)),
  );
}
