/** Gets the request, its body, and the groups of the route's pattern. */
export type Handler = (request: Request, body: Buffer, ...groups: string[]) => Response | Promise<Response>;

/** By method and path, as the source of a regular expression. */
export type Routes = Record<string, Handler>;

export const success = (result: unknown, more: object = {}) =>
  Response.json({ success: true, errors: [], messages: [], result, ...more });

export const refusal = (status: number, code: number, message: string) =>
  Response.json({ success: false, errors: [{ code, message }], messages: [], result: null }, { status });

export const bearerOf = (request: Request) => request.headers.get("authorization")?.replace(/^Bearer /, "") ?? "";

export const jsonOf = (body: Buffer) => JSON.parse(body.toString());

/** Files by their path, with the type that the uploader named. */
export type Files = Map<string, { type: string; bytes: Buffer }>;
