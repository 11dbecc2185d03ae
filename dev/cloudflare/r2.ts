/*
 * Answers the calls that list and create buckets, open them to the public and store objects, all
 * in memory. Opening a bucket puts its own map of objects into `sites`, not a copy, so later
 * uploads are served as well. Each bucket gets its random public domain when it is created, before
 * anything is served there.
 */
import { randomBytes } from "node:crypto";
import { type Files, jsonOf, type Routes, refusal, success } from "./answers.ts";

const path = "/client/v4/accounts/[^/]+/r2/buckets";
const noBucket = () => refusal(404, 10006, "The specified bucket does not exist.");

export interface Bucket {
  domain: string;
  objects: Files;
}

export function r2Routes(buckets: Map<string, Bucket>, sites: Map<string, Files>): Routes {
  const publicAccess = ({ domain }: Bucket) => success({ domain, enabled: sites.has(domain) });
  return {
    [`GET ${path}`]: () =>
      success({ buckets: [...buckets.keys()].map((name) => ({ name, creation_date: "2026-01-01T00:00:00.000Z" })) }),
    [`POST ${path}`](_, body) {
      const { name } = jsonOf(body);
      // Two end characters with 1 to 61 between them allow 3 to 63 in all.
      if (!/^[a-z0-9][a-z0-9-]{1,61}[a-z0-9]$/.test(name)) return refusal(400, 10005, "The bucket name is not valid.");
      if (buckets.has(name))
        return refusal(409, 10004, "The bucket you tried to create already exists, and you own it.");
      buckets.set(name, { domain: `pub-${randomBytes(16).toString("hex")}.r2.dev`, objects: new Map() });
      return success({ name });
    },
    [`(GET|PUT) ${path}/([^/]+)/domains/managed`](_, body, method, name = "") {
      const bucket = buckets.get(name);
      if (!bucket) return noBucket();
      if (method === "PUT" && jsonOf(body).enabled) sites.set(bucket.domain, bucket.objects);
      return publicAccess(bucket);
    },
    [`PUT ${path}/([^/]+)/objects/(.+)`]({ headers }, bytes, name = "", key = "") {
      const objects = buckets.get(name)?.objects;
      // Stored as a decoded path, the form in which sites are searched: a%20b.png becomes "/a
      // b.png".
      objects?.set(`/${decodeURIComponent(key)}`, { type: headers.get("content-type") ?? "", bytes });
      return objects ? success({ key }) : noBucket();
    },
  };
}
