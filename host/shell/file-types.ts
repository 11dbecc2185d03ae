/*
 * Turns space-separated lists of bare extensions into sets of dotted ones, against which a file's
 * extension can be looked up. The sets overlap on purpose: `.sh` and `.ps1` can be previewed as
 * text and are still blocked from opening by default.
 */
import { words } from "../../shared/text/words.ts";

/** ".png .jpg" from "png jpg". */
export const extensions = (names: string): ReadonlySet<string> => new Set(words(names).map((name) => `.${name}`));

export const IMAGE_EXTENSIONS = extensions("png jpg jpeg gif webp bmp svg");

export const PREVIEWED_EXTENSIONS = extensions(
  "md markdown txt json yaml yml toml ini cfg log xml html htm ts tsx js jsx py sh ps1 css scss sql",
);

/**
 * Spreading the previewed set keeps every previewable extension a text extension too, so a new one
 * is added there once. `svg` is here as well as among the images, since it is both.
 */
export const TEXT_EXTENSIONS: ReadonlySet<string> = new Set([
  ...PREVIEWED_EXTENSIONS,
  ...extensions(`
    csv tsv jsonl conf properties rst tex srt vtt diff patch svg less mjs cjs mts cts vue svelte
    c h cc cpp hpp cs go rs java kt swift rb php lua r pl bash zsh bat cmd`),
]);

/** What macOS or Windows would run, install or follow when told to open it: programs, scripts, bundles and shortcuts. */
export const BLOCKED_DEFAULT_OPEN_EXTENSIONS = extensions(`
  exe com scr pif cpl dll sys ocx msi msp mst msc msix msixbundle appx appxbundle appinstaller application appref-ms
  gadget hta chm inf reg scf lnk url website settingcontent-ms library-ms search-ms diagcab xbap xll
  bat cmd ps1 ps1xml psc1 psd1 psm1 vb vbs vbe js jse mjs cjs ws wsc wsf wsh sct ahk au3
  sh bash zsh csh ksh fish command tool py pyw pyc pyo pyz pyzw pl rb rbw php tcl jar jnlp
  app action workflow scpt scptd applescript osax pkg mpkg prefpane saver plugin bundle kext qlgenerator service xpc
  terminal webloc inetloc fileloc mobileconfig shortcut desktop appimage run bin`);
