/*
 * Draws a grey picture pixel by pixel and packs it as a PNG: signature, header, compressed rows
 * and end.
 */
import { crc32, deflateSync } from 'node:zlib';
import type { Random } from './random.ts';

const [WIDTH, HEIGHT] = [360, 560];

/** A PNG that looks like the photo of a receipt. */
export function drawReceipt(random: Random) {
  // One right edge for each band of 40 rows, 560 / 40 = 14 in all.
  const lineEnds = Array.from({ length: HEIGHT / 40 }, () => random.int(140, WIDTH - 40));
  const isInk = (x: number, y: number) =>
    y < 80 || (y >= 120 && y % 40 < 10 && x > 40 && x < (lineEnds[Math.floor(y / 40)] ?? 0));
  // With the noise of 0 to 12 the lightest grey is 235 + 12 = 247, which still fits a byte.
  const scanlines = Array.from({ length: HEIGHT }, (_, y) => [
    0, // no filter
    ...Array.from({ length: WIDTH }, (_, x) => (isInk(x, y) ? 70 : 235) + random.int(0, 12)),
  ]);
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', Buffer.concat([uint32(WIDTH), uint32(HEIGHT), Buffer.from([8, 0, 0, 0, 0])])), // 8 bits of grey
    chunk('IDAT', deflateSync(Buffer.from(scanlines.flat()))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

/**
 * The length counts only the data, while the checksum covers the type as well.
 */
function chunk(type: string, data: Buffer) {
  const body = Buffer.concat([Buffer.from(type), data]);
  return Buffer.concat([uint32(data.length), body, uint32(crc32(body))]);
}

/**
 * Four bytes, the highest first, as PNG requires: 360 becomes 00 00 01 68.
 */
const uint32 = (value: number) => Buffer.from(value.toString(16).padStart(8, '0'), 'hex');
