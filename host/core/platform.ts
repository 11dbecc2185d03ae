export type Platform = "darwin" | "win32";

/**
 * The platform whose rules the host follows. A checkout on Linux runs the macOS side; everything else takes the
 * platform as a parameter, so that both sides can be tested anywhere.
 */
export function hostPlatform(): Platform {
  return process.platform === "win32" ? "win32" : "darwin";
}
