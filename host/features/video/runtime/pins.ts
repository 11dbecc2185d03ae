// What the host expects of every render runtime.

export const REMOTION_VERSION = "4.0.0";

export const PINNED_PACKAGES = {
  dependencies: {
    "@remotion/cli": REMOTION_VERSION,
    react: "19.3.1",
    "react-dom": "19.3.1",
    remotion: REMOTION_VERSION,
  },
  devDependencies: { "@types/react": "19.3.4", typescript: "5.9.3" },
};

export const TEMPLATE_SCRIPTS = {
  render: "remotion render src/index.ts VideoCorvanta",
  start: "remotion studio src/index.ts",
};

/** The template's files among the entrypoints of the core. */
export const TEMPLATE_FILES = {
  packageJson: "template/package.json",
  packageLock: "template/package-lock.json",
  thirdPartyNotices: "licenses/THIRD_PARTY_NOTICES.md",
};

export const DRIVER_ENTRYPOINT = "driver/index.js";

/** A version names a folder. */
export const isRuntimeIdentity = (value: unknown): value is string =>
  typeof value === "string" && /^[A-Za-z0-9][\w.-]{0,63}$/.test(value);
