import { delimiter, join, sep } from "node:path";

// What npm tells the scripts of a package about that package and about itself.
const NPMS_OWN = /^(?:INIT_CWD|NODE|npm_(?:package_\w+|lifecycle_\w+|command|execpath|node_execpath))$/;
const NPMS_PLACES = /^npm_config_(?:(?:local_|global_)?prefix|globalconfig|node_gyp|npm_version|user_agent)$/;

/**
 * Takes out what starting a checkout has put into the environment. The commands of the user's projects inherit it, and
 * would find the checkout's `node` and `tsc` in place of their own, and `npm install` would leave out what a project is
 * tested with, since a build sets NODE_ENV to "production".
 */
export function removeTracesOfStart(env: NodeJS.ProcessEnv, checkout: string, nodeEnvironment?: string): void {
  for (const name of Object.keys(env)) if (NPMS_OWN.test(name) || NPMS_PLACES.test(name)) delete env[name];
  if (nodeEnvironment === undefined) delete env.NODE_ENV;
  else env.NODE_ENV = nodeEnvironment;
  const own = join(checkout, "node_modules") + sep;
  const folders = (env.PATH ?? "").split(delimiter);
  env.PATH = folders.filter((folder) => !folder.startsWith(own)).join(delimiter);
}
