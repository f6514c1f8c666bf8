import { createHash, randomBytes, randomInt } from 'node:crypto';

const generateToken = () => randomBytes(24).toString('base64url');

export const generateCancelToken = generateToken;
export const generateVerifiedToken = generateToken;

/** `randomInt` is secure and draws again rather than favour the low numbers. */
export const generateOtpCode = () => String(randomInt(1_000_000)).padStart(6, '0');

export const hashOtpCode = (code: string) => createHash('sha256').update(code).digest('hex');
