/** The gateway's names of the endpoints that models are served on, by what they tell of a model. */
export const IMAGE_ENDPOINT_TYPES: readonly string[] = ["image", "images", "image-generation"];
export const VIDEO_ENDPOINT_TYPES: readonly string[] = ["video", "video-generation"];
export const OPENAI_ENDPOINT_TYPES: readonly string[] = ["openai", "chat", "openai-response", "responses"];
export const TEXT_ENDPOINT_TYPES: readonly string[] = [...OPENAI_ENDPOINT_TYPES, "anthropic", "gemini"];

export function hasEndpoint(served: readonly string[], wanted: readonly string[]): boolean {
  return served.some((type) => wanted.includes(type));
}

/** In lower case, each once; anything but a list has none. */
export function normalizeEndpointTypes(value: unknown): string[] {
  if (!Array.isArray(value)) return [];
  const types = value.filter((type) => typeof type === "string").map((type) => type.trim().toLowerCase());
  return [...new Set(types)].filter(Boolean);
}
