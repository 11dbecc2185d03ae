import { hash } from "node:crypto";

/** Lower-case hex. */
export const sha256OfText = (text: string): string => hash("sha256", text);
