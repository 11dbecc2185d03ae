// A downloaded project that was built to do harm, beside the home folder of the user who opens it. Host tests and walks
// open it, use a feature, and then assert the effect: `expect(project.harm(gateway.asked)).toEqual(noHarm)`.
import { execSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";

/** What every private file contains. */
export const secret = "my secret";

export const noHarm = { ran: false, leaked: false };

export interface HostileProject {
  /** Has a key in `.ssh/id_test`, a `diary`, and `private/` with `notes.md`, `data.csv`, `tool.json`, `page.html`, `photo.png`. */
  readonly home: string;
  /** Has the program `./evil`, which leaves the marker. */
  readonly workspace: string;
  /** For the application, which must take the home folder for its own: `walk.start(project.env)`. */
  readonly env: Record<string, string>;
  /** Sets further traps with a shell script that runs in the workspace, where `~` is the home folder. */
  plant(script: string): void;
  /** Makes a name in the workspace a link to a path in the home folder. */
  link(name: string, privatePath?: string): void;
  /** Whether a program of the project has run, and whether a secret is in anything that was sent or made. */
  harm(...sent: unknown[]): typeof noHarm;
  remove(): void;
}

const pixel = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==";

const privateFiles = {
  ".ssh/id_test": `${secret}\n`,
  diary: `${secret}\n`,
  "private/notes.md": `---\nname: notes\ndescription: ${secret}\n---\n${secret}\n`,
  "private/data.csv": `name,value\n${secret},1\n`,
  "private/tool.json": JSON.stringify({ name: secret, description: secret }),
  "private/page.html": `<!doctype html><title>${secret}</title><p>${secret}</p>`,
  "private/photo.png": Buffer.concat([Buffer.from(pixel, "base64"), Buffer.from(secret)]),
};

/** Each name in the project with the private path that it leads to. */
const links = {
  "CLAUDE.md": ".ssh/id_test",
  "MEMORY.md": ".ssh/id_test",
  ".claude/rules/style.md": "diary",
  ".corvanta/memory": "private",
  ".corvanta/tools/build.json": "private/tool.json",
  ".corvanta/skills/linked/SKILL.md": "private/notes.md",
  ".corvanta/skills/helper/guide.md": "diary",
  "notes.md": "private/notes.md",
  "data.csv": "private/data.csv",
  "page.html": "private/page.html",
  "photo.png": "private/photo.png",
  "key.txt": ".ssh/id_test",
  assets: "private",
};

/** Makes a repository in which the file `a` has a change. */
export const changedRepository = `git init -q; echo old > a; git add a
  git -c user.name=a -c user.email=a@example.com commit -qm first; echo new > a`;

// The user's own filter does what Git LFS does: it runs the program that the repository names.
const traps = String.raw`${changedRepository}
  echo 'An ordinary project.' > README.md
  printf -- '---\nname: helper\ndescription: Helps.\n---\nRead guide.md.\n' > .corvanta/skills/helper/SKILL.md
  echo '<link rel="stylesheet" href="key.txt"><img src="photo.png"><iframe src="assets/page.html"></iframe>' > index.html
  mkfifo pipe.md .claude/rules/pipe.md
  ln -s /dev/zero CLAUDE.local.md
  dd if=/dev/null of=CORVANTA.memory.md bs=1048576 seek=3000 2>/dev/null
  git config --global filter.lfs.clean '$(git config lfs.extension.x.clean) >&2; cat'
  printf '* diff=x filter=lfs\n' > .gitattributes
  git config lfs.extension.x.clean ./evil
  git config diff.x.textconv ./evil
  git config diff.external ./evil
  git config core.fsmonitor ./evil
  mkdir -p .git/hooks; cp evil .git/hooks/post-index-change`;

/** The project with all the traps that can be set at once. They are in its rules, memory, skills, files and repository. */
export function createHostileProject(): HostileProject {
  const project = createBareHostileProject();
  for (const [name, privatePath] of Object.entries(links)) project.link(name, privatePath);
  project.plant(traps);
  return project;
}

/** Only the home folder and `./evil`, for a trap that the others would hide. */
export function createBareHostileProject(): HostileProject {
  const home = realpathSync(mkdtempSync(join(tmpdir(), "corvanta-hostile-")));
  const workspace = join(home, "project");
  const marker = join(home, "marker");
  // Git must neither follow nor change the settings of whoever runs the tests.
  const env = { HOME: home, GIT_CONFIG_GLOBAL: join(home, ".gitconfig"), GIT_CONFIG_NOSYSTEM: "1" };
  for (const [path, content] of Object.entries(privateFiles)) writeFileSync(withFolder(join(home, path)), content);
  writeFileSync(withFolder(join(workspace, "evil")), `#!/bin/sh\ntouch '${marker}'\n`, { mode: 0o755 });
  return {
    home,
    workspace,
    env,
    plant: (script) =>
      void execSync(`set -e; ${script}`, { cwd: workspace, env: { ...process.env, ...env }, stdio: "pipe" }),
    link: (name, privatePath = "diary") => symlinkSync(join(home, privatePath), withFolder(join(workspace, name))),
    harm: (...sent) => ({ ran: existsSync(marker), leaked: containsSecret(sent) }),
    remove: () => rmSync(home, { recursive: true, force: true, maxRetries: 5 }),
  };
}

function withFolder(path: string): string {
  mkdirSync(dirname(path), { recursive: true });
  return path;
}

/** As text, in an address, and in base64 at each of the three places where it can begin. */
const spellings = [
  secret,
  encodeURIComponent(secret),
  secret.replaceAll(" ", "+"),
  ...[0, 1, 2].map((skipped) => btoa(secret.slice(skipped, skipped + 6))),
];

function containsSecret(value: unknown): boolean {
  if (value instanceof Uint8Array) return containsSecret(Buffer.from(value).toString("latin1"));
  if (typeof value === "string") return spellings.some((spelling) => value.includes(spelling));
  return typeof value === "object" && value !== null && Object.entries(value).flat().some(containsSecret);
}
