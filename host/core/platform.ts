/**
 * The platform whose rules the host follows. A checkout on Linux runs the macOS side; everything else takes the
 * platform as a parameter, so that both sides can be tested anywhere.
 */
export function hostPlatform(): "darwin" | "win32" {
  return process.platform === "win32" ? "win32" : "darwin";
}
