const LOGO = /^ {4}logo=.*$/m;

const assetsIn = (source: string) =>
  [...new Set(Array.from(source.matchAll(/staticFile\("([^"]+)"\)/g), ([, name]) => name))].sort().join();

/**
 * The scene of the thread's last video in place of the style's own, so that what was changed in it stays. Only for the same
 * places of pictures: the scene names them itself.
 */
export function sceneToChange(own: string, last: string | null): string {
  const scene = last?.replace(/(?<=staticFile\("asset-\d{3}-[\w-]+)\.\w+(?="\))/g, "");
  if (!scene || assetsIn(scene) !== assetsIn(own)) return own;
  // Another logo needs another room.
  return scene.replace(LOGO, (line) => LOGO.exec(own)?.[0] ?? line);
}
