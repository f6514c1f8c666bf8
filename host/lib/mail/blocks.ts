import { BRAND_BLUE_DARK, TEXT_MUTED, TEXT_PRIMARY } from './brand.ts';

/*
 * Styles are inline, because mail clients drop style sheets. Arguments whose name ends in Html are inserted as they
 * are, all others are escaped.
 */

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

export const escape = (value: unknown) =>
  String(value ?? '').replace(/[&<>"']/g, sign => ENTITIES[sign] ?? sign);
export const escapeAttr = escape;

/** Keeps a name, date or time readable in a text of the other direction. */
export const bdi = (text: unknown) => `<bdi dir="auto" style="unicode-bidi:isolate;">${escape(text)}</bdi>`;

export const arabicTime = (time: unknown) =>
  String(time ?? '')
    .trim()
    .replace(/\bAM\b/gi, 'ص')
    .replace(/\bPM\b/gi, 'م');

const MONOSPACE = 'ui-monospace,SFMono-Regular,Menlo,monospace';

const tone = (background: string, border: string, text: string) =>
  `background:${background};border:1px solid ${border};color:${text};`;

const GREY = tone('#f3f4f6', '#e5e7eb', '#1f2937');
const GREEN = tone('#ecfdf5', '#a7f3d0', '#065f46');
const BLUE = tone('#eff6ff', '#bfdbfe', '#1e3a8a');

const BADGE_TONES = { neutral: GREY, success: GREEN, primary: BLUE };
const PANEL_TONES = {
  info: BLUE,
  warning: tone('#fef3c7', '#fde68a', '#92400e'),
  danger: tone('#fff1f2', '#fecdd3', '#9f1239'),
  success: GREEN,
};

export const paragraph = (bodyHtml: string) => `<p style="margin:0 0 14px;">${bodyHtml}</p>`;

export const note = (bodyHtml: string) =>
  `<p style="margin:0 0 14px;font-size:13px;color:${TEXT_MUTED};">${bodyHtml}</p>`;

/** For addresses and passwords, which are copied letter by letter. */
export const chip = (text: string) =>
  `<code dir="ltr" style="display:inline-block;padding:2px 8px;border-radius:6px;${GREY}font-family:${MONOSPACE};font-size:13px;text-align:left;word-break:break-all;">${escape(text)}</code>`;

export const ctaButton = (href: string, label: string, background = BRAND_BLUE_DARK) =>
  `<div style="margin:20px 0;text-align:center;"><a href="${escapeAttr(href)}" style="display:inline-block;padding:12px 28px;border-radius:10px;background:${background};color:#ffffff;font-size:15px;font-weight:600;text-decoration:none;">${escape(label)}</a></div>`;

export const codeBadge = (code: string, name: keyof typeof BADGE_TONES = 'neutral') =>
  `<div dir="ltr" style="margin:12px 0;padding:16px;border-radius:12px;${BADGE_TONES[name] ?? GREY}font-family:${MONOSPACE};font-size:30px;font-weight:700;letter-spacing:8px;text-align:center;">${escape(code)}</div>`;

export const infoPanel = (bodyHtml: string, name: keyof typeof PANEL_TONES = 'info') =>
  `<div style="margin:18px 0;padding:14px 16px;border-radius:10px;${PANEL_TONES[name] ?? BLUE}font-size:13px;line-height:1.55;">${bodyHtml}</div>`;

export const detailRow = (label: string, valueHtml: string) =>
  `<tr><td width="38%" style="padding:7px 0;vertical-align:top;font-size:13px;color:${TEXT_MUTED};">${escape(label)}</td><td style="padding:7px 0;vertical-align:top;font-size:14px;font-weight:500;color:${TEXT_PRIMARY};">${valueHtml}</td></tr>`;

export const detailTable = (rowsHtml: string) =>
  `<table role="presentation" width="100%" cellspacing="0" cellpadding="0" border="0" style="margin:0 0 14px;border-collapse:collapse;">${rowsHtml}</table>`;
