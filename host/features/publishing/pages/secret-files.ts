// What people keep beside a site and must not publish with it: keys, tokens and passwords.
import { open } from "node:fs/promises";
import { extname } from "node:path";
import { webTypes } from "../../../core/http/web-types.ts";

const secretNames = [
  /^\.(?:env|envrc|secrets|dev\.vars|npmrc|yarnrc|pypirc|netrc|pgpass|my\.cnf|htpasswd|git-credentials|dockercfg|s3cfg|boto|vault-token)(?:[.~]|$)/,
  /^\.(?:ssh|gnupg|aws|azure|kube|docker|gcloud|terraform|password-store)$/,
  /^\.(?:bash|zsh|python|psql|mysql|node_repl)_history$/,
  /^_netrc$/,
  /^id_(?:rsa|dsa|ecdsa|ed25519)(?!.*\.pub$)/,
  /\.(?:env|p12|pfx|jks|keystore|ppk|p8|kdbx?|ovpn|tfstate|tfvars)(?:\.(?:json|backup|bak|old))?$/,
  /^(?:new_user_|application_default_)credentials\.(?:json|csv)$/,
  /^client[_-]secrets?(?:[_.-].*)?\.json$/,
  /^(?:service[_-]?account|.*firebase-adminsdk|gha-creds-).*\.json$/,
  /^(?:wp-config\.(?:php|bak|old).*|local\.settings\.json|master\.key|rclone\.conf|kubeconfig(?:\.ya?ml)?)$/,
  /^(?:rootkey|.*accesskeys)\.csv$/,
];

/** A site's own files begin with these words too: an article on a secret garden, the texts of a password page. */
const secretWords =
  /^(?:aws[_-]?)?(?:credentials?|secrets?|passwords?)(?:[_.-](?:\d+|prod|production|dev|development|staging|stage|test|local|live|backup|bak|old))*\.(?:json|ya?ml|toml|ini|csv|txt|xml|env|bak|old)$/;
const translations = /^(?:locales?|i18n|lang|languages?|translations?|messages)$/;

/** True for the usual place of secrets, given as a path in the folder. */
export function isSecretPath(path: string): boolean {
  const names = path.toLowerCase().split(/[\\/]/);
  return (
    names.some((name) => secretNames.some((pattern) => pattern.test(name))) ||
    (secretWords.test(names.at(-1)!) && !names.some((name) => translations.test(name)))
  );
}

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
