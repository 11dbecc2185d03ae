// What a package manager needs to find its programs, its registry and its proxy.
const NEEDED = new RegExp(
  `^(?:${[
    "PATH|PATHEXT|HOME|USER|LOGNAME|SHELL|LANG|LC_\\w+|TZ|TMPDIR|TEMP|TMP|XDG_\\w+_HOME",
    "SystemRoot|SystemDrive|windir|ComSpec|USERPROFILE|HOMEDRIVE|HOMEPATH|APPDATA|LOCALAPPDATA|ProgramData|ProgramFiles",
    "(?:HTTPS?|NO|ALL)_PROXY|NODE_EXTRA_CA_CERTS|SSL_CERT_(?:FILE|DIR)",
    "npm_config_(?:registry|cache|userconfig|cafile)|(?:PNPM|COREPACK|VOLTA)_HOME|NVM_DIR",
  ].join("|")})$`,
  "i",
);

/** The environment for a project's install and build. A build can put any variable into the site, so it gets no keys. */
export function sanitizedLocalCommandEnv(env: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
  return Object.fromEntries(Object.entries(env).filter(([name]) => NEEDED.test(name)));
}
