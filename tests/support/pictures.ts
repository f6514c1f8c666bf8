import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';

const HEIC = Buffer.from('\0\0\0\x18ftypheic\0\0\0\0mif1heic', 'latin1');

/** EXIF data for a photo that was taken in portrait format: it must be shown turned by 90 degrees. */
const UPRIGHT = Buffer.from(
  'ffe10022457869660000 49492a0008000000 0100 1201 0300 01000000 06000000 00000000'.replaceAll(' ', ''),
  'hex',
);

const REFUSED = {
  'IMG_2041.HEIC': HEIC,
  'renamed.jpg': HEIC,
  'empty.png': Buffer.alloc(0),
  'setup.png': Buffer.from('MZ\x90\0\x03\0\0\0', 'latin1'),
  'scan.tiff': Buffer.from('II*\0\x08\0\0\0', 'latin1'),
};

interface PictureField {
  picker: Locator;
  preview: Locator;
  /** The element that shows why a file was refused. */
  refusal: Locator;
  takeBack: () => Promise<unknown>;
}

/** Picks files from the disk, because browsers determine a file's type by its name. */
export async function tryPictures(page: Page, { picker, preview, refusal, takeBack }: PictureField) {
  const folder = await mkdtemp(join(tmpdir(), 'morvelo-pictures-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  async function pick(name: string, content: Buffer) {
    await writeFile(join(folder, name), content);
    await picker.setInputFiles(join(folder, name));
  }

  for (const [name, content] of Object.entries(REFUSED)) {
    await pick(name, content);
    await refusal.getByText('PNG').waitFor();
    await takeBack();
  }
  const jpeg = await draw(page, 'image/jpeg');
  const upright = (photo: Buffer) => Buffer.concat([photo.subarray(0, 2), UPRIGHT, photo.subarray(2)]);
  for (const [name, content, size] of [
    ['upright.jpg', upright(jpeg), '20×40'],
    ['camera.jpg', upright(await draw(page, 'image/jpeg', 100)), '1500×3000'],
    ['transparent.png', await draw(page, 'image/png'), '40×20'],
    ['PHOTO.JPG', jpeg, '40×20'],
  ] as const) {
    await pick(name, content);
    await expect.poll(() => preview.evaluate(sizeOf)).toBe(size);
    await takeBack();
  }
}

const sizeOf = (image: HTMLElement | SVGElement) =>
  image instanceof HTMLImageElement && `${image.naturalWidth}×${image.naturalHeight}`;

async function draw(page: Page, type: string, scale = 1) {
  const draw = async ({ type, scale }: { type: string; scale: number }) => {
    const canvas = new OffscreenCanvas(40 * scale, 20 * scale);
    canvas.getContext('2d')?.fillRect(0, 0, 20, 20);
    const drawn = await canvas.convertToBlob({ type });
    return [...new Uint8Array(await drawn.arrayBuffer())];
  };
  const bytes = await page.evaluate(draw, { type, scale });
  return Buffer.from(bytes);
}
