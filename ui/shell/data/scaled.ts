/** Of the shorter side, since long screenshots would blur otherwise. */
const MOST_PIXELS = 1500;

/**
 * The photo in a size in which it can still be read: cameras make files that take minutes on a slow line. Only JPEGs,
 * since scans in other formats would grow, and transparent drawings turn black.
 */
export async function scaled(photo: File) {
  if (photo.type !== 'image/jpeg') return photo;
  const bitmap = await createImageBitmap(photo).catch(() => null);
  if (!bitmap) return photo;
  const factor = MOST_PIXELS / Math.min(bitmap.width, bitmap.height);
  if (factor >= 1) return photo;
  const canvas = new OffscreenCanvas(bitmap.width * factor, bitmap.height * factor);
  const context = canvas.getContext('2d');
  if (context) context.imageSmoothingQuality = 'high'; // thin lines would break otherwise
  context?.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  const smaller = await canvas.convertToBlob({ type: photo.type, quality: 0.85 });
  return smaller.size < photo.size ? new File([smaller], photo.name, { type: photo.type }) : photo;
}
