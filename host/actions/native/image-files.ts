// The names of generated images, and the check of an image that an edit starts from.
import { existsSync, statSync } from "node:fs";
import { extname, join, parse } from "node:path";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { nowIso } from "../../core/clock.ts";

/** A name without folders; with `outDir`, one that is free there at this moment. */
export function resolveGeneratedImageFilename(requested: string, outDir?: string): string {
  const wanted = requested.trim().replace(/[\\/]+/g, "_") || `image-${nowIso().replace(/[:.]/g, "-")}`;
  const filename = /\.(png|jpe?g|webp)$/i.test(wanted) ? wanted : `${wanted}.png`;
  if (!outDir) return filename;
  const { name, ext } = parse(filename);
  let free = filename;
  for (let number = 1; existsSync(join(outDir, free)); number++) free = `${name}-${number}${ext}`;
  return free;
}

/** What is wrong with a reference image; null when it can be used. */
export function validateFigmaSourceImagePath(imagePath: string): string | null {
  const path = imagePath.trim();
  if (!path) return "改图模式需要选择一张参考图。";
  if (!existsSync(path)) return `参考图不存在：${path}`;
  try {
    if (!statSync(path).isFile()) return `参考图必须是图片文件，不能是目录：${path}`;
  } catch (error) {
    return `无法读取参考图：${errorMessage(error)}`;
  }
  const ending = extname(path).toLowerCase();
  if (/^\.(png|jpe?g|webp|gif|bmp)$/.test(ending)) return null;
  return `参考图格式不支持：${ending || "unknown"}。请选择 PNG、JPG 或 WebP 图片。`;
}
