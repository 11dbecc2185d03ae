/**
 * Picks the signing models by name, and derives a signature from the tool's name alone, so that a
 * returned one can be checked by computing it again.
 */
export const signsItsCalls = (model: string): boolean => /^gemini-3/i.test(model);

export const thoughtSignature = (toolName: string): string => Buffer.from(`thought of ${toolName}`).toString("base64");
