// What people keep beside their work and must not publish with it: keys, tokens and passwords.
import { open } from "node:fs/promises";
import { basename, extname } from "node:path";
import { webTypes } from "../http/web-types.ts";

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

/** As the services that give them out begin them. A page's own keys, for maps and the like, are no secrets. */
const serviceKey =
  /(?<![\w/+-])(?:sk-(?:[a-z\d]+-){0,2}(?=\w*\d)\w{20,}|[sr]k_live_\w{16,}|AKIA[A-Z\d]{16}\b|gh[a-z]_\w{36}|github_pat_\w{40,}|glpat-[\w-]{20,}|xox[a-z]-[\w-]{20,})/;
const settingsFile = /^(?:config|settings?|env|constants|keys?)\b.*\.(?:m?js|json)$/i;
const namedKey = /(?:key|secret|token|password)["']?\s*[:=]\s*["'`](?!AIza|pk_)[\w+/=.-]{16,}["'`]/i;

/** A private key never belongs to a site. What looks like an access key may be one that every visitor gets. */
export async function secretIn(path: string): Promise<"private-key" | "access-key" | null> {
  if (/^(?:image\/(?!svg)|video|audio|font)/.test(webTypes[extname(path).toLowerCase()] ?? "")) return null;
  await using file = await open(path);
  const { size } = await file.stat();
  const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(size, MAX_SEARCHED_BYTES)));
  const text = buffer.toString("latin1", 0, bytesRead);
  const holdsPrivateKey = [...text.matchAll(keyStart)].some(({ 0: start, index }) =>
    keyItself.test(text.slice(index + start.length, index + start.length + 400)),
  );
  if (holdsPrivateKey) return "private-key";
  const holdsAccessKey = serviceKey.test(text) || (settingsFile.test(basename(path)) && namedKey.test(text));
  return holdsAccessKey ? "access-key" : null;
}
