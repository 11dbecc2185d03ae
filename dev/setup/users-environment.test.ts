/*
 * Builds an environment as npm and a production build leave it, and checks that
 * removeTracesOfStart brings it back, in place, to the user's own variables.
 */
import { delimiter, join, resolve } from "node:path";
import { expect, test } from "vitest";
import { removeTracesOfStart } from "./users-environment.ts";

test("a command of the user's project meets no trace of how the application was started", () => {
  const checkout = resolve("checkout");
  const users = { PATH: [resolve("bin"), resolve("project/node_modules/.bin")].join(delimiter), HOME: "/home/mei" };
  const settings = { npm_config_registry: "https://packages.test/", npm_config_cache: "/home/mei/.npm" };
  const env: NodeJS.ProcessEnv = {
    ...users,
    ...settings,
    PATH: [join(checkout, "node_modules/node/bin"), join(checkout, "node_modules/.bin"), users.PATH].join(delimiter),
    NODE_ENV: "production",
    INIT_CWD: checkout,
    npm_package_json: join(checkout, "package.json"),
    npm_lifecycle_event: "start",
    npm_config_local_prefix: checkout,
    npm_config_prefix: join(checkout, "node_modules/node"),
  };
  removeTracesOfStart(env, checkout);
  // The registry and cache settings have to survive, and so does the project's own
  // node_modules/.bin.
  expect(env).toEqual({ ...users, ...settings });

  // A given value is set, where leaving it out deleted the variable.
  removeTracesOfStart(env, checkout, "test");
  expect(env.NODE_ENV).toBe("test");
});
