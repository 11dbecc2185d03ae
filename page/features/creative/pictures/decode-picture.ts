/** Resolves when the picture can be drawn; rejects with `failure` if its address holds none. */
export async function decodePicture(address: string, failure: string): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.src = address;
  try {
    await picture.decode();
  } catch {
    throw new Error(failure);
  }
  return picture;
}
