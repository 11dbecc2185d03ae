import { type Point, type Rectangle, within } from "../raster/rectangle.ts";

interface Size {
  width: number;
  height: number;
}

/** Where a picture lies on its canvas: whole, as large as it fits, and centred. */
export class PicturePlace {
  readonly picture: Size;
  readonly fit: Rectangle;
  readonly #scale: number;

  constructor(canvas: Size, picture: Size) {
    this.picture = picture;
    this.#scale = Math.min(canvas.width / picture.width, canvas.height / picture.height);
    const width = picture.width * this.#scale;
    const height = picture.height * this.#scale;
    this.fit = { x: (canvas.width - width) / 2, y: (canvas.height - height) / 2, width, height };
  }

  onCanvas({ x, y, width, height }: Rectangle): Rectangle {
    const scale = this.#scale;
    return { x: this.fit.x + x * scale, y: this.fit.y + y * scale, width: width * scale, height: height * scale };
  }

  /** The nearest point of the picture. */
  inPicture({ x, y }: Point): Point {
    return {
      x: within((x - this.fit.x) / this.#scale, 0, this.picture.width),
      y: within((y - this.fit.y) / this.#scale, 0, this.picture.height),
    };
  }
}
