// The project template of a checkout's runtime. It names the packages that the host pins, but none is ever fetched.
import { hash } from "node:crypto";
import { jsonText } from "../../host/features/video/project/project-files.ts";
import { PINNED_PACKAGES, TEMPLATE_FILES, TEMPLATE_SCRIPTS } from "../../host/features/video/runtime/pins.ts";

/** Reserved names, which lead nowhere. */
export const PRACTICE_REGISTRIES = ["https://registry.invalid/", "https://mirror.invalid/"];

const NOTICES = `# Third-party notices

This video was rendered by the runtime of a Corvanta checkout, which is packed from what the machine has installed:

- React and React DOM (MIT licence), which are part of the preview
- Inter, Source Serif 4 and JetBrains Mono (SIL Open Font License 1.1), which are part of the preview
- TypeScript (Apache License 2.0), Node.js, FFmpeg and a Chromium browser, each under its own licence

The video framework that \`package.json\` names was not used. A small module of Corvanta's own takes its place, and
\`package-lock.json\` is a practice file whose addresses and digests belong to no real package. To work on a copy of
this project with the framework itself, read its licence, delete the lockfile and install the packages.
`;

/**
 * Maps file names to their texts. Manifest and lockfile are both built from `PINNED_PACKAGES`, so
 * their versions can't disagree.
 */
export function templateFiles(): Record<string, string> {
  const name = "video-corvanta-project";
  // The pins are grouped, and each group maps package names to versions. This flattens the groups
  // into one list, while the spreads below keep them as they are.
  const locked = Object.values(PINNED_PACKAGES)
    .flatMap(Object.entries)
    .map(([pinned, version]) => {
      // The digest is taken from this address, not from a package's contents, so the same pins
      // give the same lockfile each time. Version 1.2.3 of "demo" gets an address ending in
      // "demo-1.2.3.tgz".
      const resolved = `${PRACTICE_REGISTRIES[0]}${pinned}-${version}.tgz`;
      return [
        `node_modules/${pinned}`,
        { version, resolved, integrity: `sha512-${hash("sha512", resolved, "base64")}` },
      ];
    });
  // In a lockfile the entry with the empty name is the project itself, so it repeats the pins of
  // the manifest.
  return {
    [TEMPLATE_FILES.packageJson]: jsonText({ name, private: true, scripts: TEMPLATE_SCRIPTS, ...PINNED_PACKAGES }),
    [TEMPLATE_FILES.packageLock]: jsonText({
      name,
      lockfileVersion: 3,
      packages: { "": { name, ...PINNED_PACKAGES }, ...Object.fromEntries(locked) },
    }),
    [TEMPLATE_FILES.thirdPartyNotices]: NOTICES,
  };
}
