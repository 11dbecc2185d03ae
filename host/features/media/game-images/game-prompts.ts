/** The templates that ask for a sheet of separate assets. */
const ATLAS_KEYS = new Set(["game-landscape", "game-portrait"]);

/**
 * Picks one of three instruction texts and puts the user's words in front. The template counts
 * only in "generate" mode, where "game-portrait" gives the asset sheet and an empty or unknown key
 * gives the single screen. A blank prompt isn't caught here: runFigmaImageGen has to turn it away
 * first.
 */
export function buildFigmaPrompt(
  prompt: string,
  template = "",
  { mode = "generate" }: { mode?: "generate" | "asset-transform" } = {},
): string {
  // Comes before the template check, so a request with both a source picture and "game-landscape"
  // is still treated as an edit.
  if (mode === "asset-transform") return buildAssetTransformImagePrompt(prompt);
  return ATLAS_KEYS.has(template) ? buildUiAssetAtlasPrompt(prompt) : buildUiScreenshotPrompt(prompt);
}

// Each begins with the user's words, which image models weigh most.

const buildUiScreenshotPrompt = (prompt: string) => `${prompt}

Draw this as one finished user-interface screen, as in a screenshot of the shipped product.
- Seen straight on, filling the whole canvas: no device frame, desk, hands or perspective.
- One clear hierarchy on a consistent grid, with one family of colours, corners, icons and type.
- Real, short, correctly spelled labels in the language of the description. No placeholder text, notes or watermark.
- Panels, buttons and icons have crisp edges and don't overlap, so that each can be cut out.`;

/**
 * The flat background and the wide gaps belong together: a shadow or a touching edge would leave
 * no clean border along which to separate two assets.
 */
const buildUiAssetAtlasPrompt = (prompt: string) => `${prompt}

Draw this as one sheet of separate game-UI assets: panels, buttons in their states, bars, frames, badges and icons.
- One flat, plain background colour that occurs in none of the assets.
- Arrange the assets in rows with wide empty gaps. None touches another or the edge of the canvas, and none casts a shadow onto the background.
- Every asset is whole and seen straight on; all share one style, light and outline weight.
- Leave buttons and panels empty of text. No captions, grid lines, scene or watermark.`;

/**
 * Speaks of "the attached picture", so it fits only a request that carries one.
 */
const buildAssetTransformImagePrompt = (prompt: string) => `${prompt}

Apply this change to the attached picture.
- Keep whatever the change doesn't concern: layout, silhouettes, proportions, viewing angle and lettering.
- Keep the edges crisp and a plain background plain, so that the result can be used as a game asset.
- Return the changed picture alone: no comparison, caption, border or watermark.`;
