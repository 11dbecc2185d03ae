const selfStarting = [
  // Git's settings and hooks name programs, and a ".git" file names other settings.
  /\/\.(?:git|husky)(?:\/|$)/i,
  /\/\.(?:zshenv|zprofile|zshrc|zlogin|zlogout|profile|bash_profile|bash_login|bash_logout|bashrc|envrc)$/i,
  /\/(?:\.gitconfig$|\.config\/(?:git|fish)\/)/i,
  /\/(?:Windows)?PowerShell\/[^/]*profile\.ps1$/i,
  /\/(?:Library\/LaunchAgents|Start Menu\/Programs\/Startup)\//i,
];

/** True for a file that git, a shell or the system acts on by itself, so that writing it amounts to running a command. */
export function isSelfStartingFile(canonicalPath: string): boolean {
  const path = canonicalPath.replaceAll("\\", "/");
  return selfStarting.some((pattern) => pattern.test(path));
}
