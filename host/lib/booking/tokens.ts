import { createHash, randomBytes, randomInt } from 'node:crypto';

const generateToken = () => randomBytes(24).toString('base64url');

export const generateCancelToken = generateToken;
export const generateVerifiedToken = generateToken;

/** `randomInt` is secure, and all numbers are equally likely. */
export const generateOtpCode = () => String(randomInt(1_000_000)).padStart(6, '0');

export const hashOtpCode = (code: string) => createHash('sha256').update(code).digest('hex');
