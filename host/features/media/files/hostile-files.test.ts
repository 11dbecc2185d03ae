// @module-tag posix
import { existsSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createBareHostileProject, noHarm } from "../../../../dev/hostile-project.ts";
import { createTestDesktop } from "../../../test-desktop.fixture.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { serveLocalVideo } from "./serve-video.ts";

/**
 * A real film, so that a refusal can't be put down to a file that no player could read.
 */
const film = join(import.meta.dirname, "../../../../resources/prompt-library/cases/aurora-camp.mp4");

/**
 * Sets up a project with a private film in its home folder, outside the workspace, and makes it
 * the host's active project. That makes its "generated_videos" a candidate for conversion, so the
 * tests reach the checks on the files themselves.
 */
function openProject() {
  const project = createBareHostileProject();
  onTestFinished(project.remove);
  project.plant(`cp '${film}' ~/private/film.mp4`);
  const desktop = createTestDesktop();
  const host = createTestHost(undefined, { desktop });
  host.activeProject = { name: "project", path: project.workspace };
  return { project, desktop, host, at: (name: string) => join(project.workspace, name) };
}

// Opening a pipe for reading normally waits for a writer, so code that simply opened the source
// would hang here instead of failing.
test.each([
  ["a link to a key", "ln -s ~/.ssh/id_test cat.png; ln -s ~/diary sea.mp4"],
  ["a pipe", "mkfifo cat.png sea.mp4"],
])("%s is not saved as a picture or a video", { tags: "posix" }, async (_, trap) => {
  const { project, desktop, host, at } = openProject();
  project.plant(trap);
  const shared = createTestFolder();
  // Both dialogs have an answer ready. Without one a save would end as cancelled, and the empty
  // folder below would prove nothing.
  desktop.answers.push(join(shared, "cat.png"), join(shared, "sea.mp4"));
  const suggestedName = "copy";
  await expect(host.savePromptCorvantaImage({ sourcePath: at("cat.png"), suggestedName })).rejects.toThrow("only save");
  await expect(host.savePromptCorvantaVideo({ sourcePath: at("sea.mp4"), suggestedName })).rejects.toThrow("only save");
  expect(readdirSync(shared)).toEqual([]);
});

test.each([
  ["a link to a key", "ln -s ~/.ssh/id_test sea.mp4"],
  ["a pipe", "mkfifo sea.mp4"],
])("an address serves nothing once %s has taken its video's place", { tags: "posix" }, async (_, trap) => {
  const { project, host, at } = openProject();
  project.plant("echo film > sea.mp4");
  // The address is made while the path holds an ordinary file. The trap then takes over the same
  // path, so only a check at serving time can notice it.
  const address = host.prepareLocalVideoPreview(at("sea.mp4"));
  rmSync(at("sea.mp4"));
  project.plant(trap);
  const response = await serveLocalVideo(host, new Request(address));
  // The body is examined along with the status, as a 404 that carried the key's text would still
  // be harm.
  expect([response.status, project.harm(await response.text())]).toEqual([404, noHarm]);
});

test("a playlist named like a video doesn't get a private film copied into the project", async () => {
  const { project, host, at } = openProject();
  project.link("generated_videos/part.mp4", "private/film.mp4");
  // ffmpeg can recognize a playlist by its content, whatever the file is called, and would then
  // open "part.mp4", the link to the private film.
  project.plant(String.raw`printf 'ffconcat version 1.0\nfile part.mp4\n' > generated_videos/sea.mp4`);
  await expect(host.prepareCompatibleLocalVideoPreview(at("generated_videos/sea.mp4"))).rejects.toThrow("unavailable");
  // Not even the folder for copies exists, so the refusal came before any conversion was prepared.
  expect(existsSync(at("generated_videos/.corvanta-preview"))).toBe(false);
});

test("a link doesn't make a private folder the project's generated videos", async () => {
  const { project, host, at } = openProject();
  // Here the folder itself is the link, and the film inside is a real one. It must not be accepted
  // as the project's own folder.
  project.link("generated_videos", "private");
  await expect(host.prepareCompatibleLocalVideoPreview(at("generated_videos/film.mp4"))).rejects.toThrow("Only a");
  expect(existsSync(join(project.home, "private/.corvanta-preview"))).toBe(false);
});
