import { now } from '../../../common/clock.ts';
import { addressSetting } from '../../settings.ts';
import { escape, escapeAttr } from './blocks.ts';
import {
  BRAND_BLUE_DARK,
  BRAND_BLUE_LIGHT,
  CARD_BG,
  FONT_STACK,
  FOOTER_BG,
  FOOTER_BORDER,
  PAGE_BG,
  PRODUCT_NAME,
  TEXT_MUTED,
  TEXT_PRIMARY,
} from './brand.ts';
import { mailWording, type Wording } from './wording.ts';

export interface MailContent {
  subject: string;
  text: string;
  html: string;
}

interface Layout {
  locale?: string | null;
  centerName?: string | null;
  title: string;
  /** The preview beside the subject in mail clients; hidden in the message itself. */
  preheader: string;
  bodyHtml: string;
}

const TABLE = 'role="presentation" cellspacing="0" cellpadding="0" border="0"';

/** The whole HTML document, with header and footer. */
export function wrapEmail({ locale, centerName, title, preheader, bodyHtml }: Layout) {
  const words = mailWording(locale);
  const centre = centerName || PRODUCT_NAME;
  const [dir, align] = words.isArabic ? ['rtl', 'right'] : ['ltr', 'left'];

  // Several webmail clients drop the document's direction, so title and body have their own.
  return `<!doctype html>
<html lang="${words.language}" dir="${dir}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width,initial-scale=1">
<meta name="x-apple-disable-message-reformatting">
<meta name="color-scheme" content="light only">
<meta name="supported-color-schemes" content="light only">
<title>${escape(title)}</title>
</head>
<body style="margin:0;padding:0;background:${PAGE_BG};font-family:${FONT_STACK};color:${TEXT_PRIMARY};">
<div style="display:none;max-height:0;overflow:hidden;mso-hide:all;font-size:1px;line-height:1px;color:${PAGE_BG};opacity:0;">${escape(preheader)}</div>
<table ${TABLE} width="100%" style="background:${PAGE_BG};"><tr><td align="center" style="padding:28px 12px;">
<table ${TABLE} width="600" style="width:100%;max-width:600px;background:${CARD_BG};border-radius:14px;overflow:hidden;box-shadow:0 2px 12px rgba(15,23,42,0.06);font-family:${FONT_STACK};">
<tr>${header(words, centre)}</tr>
<tr><td dir="${dir}" style="padding:28px 28px 12px;text-align:${align};"><h1 style="margin:0;font-size:20px;font-weight:700;color:${TEXT_PRIMARY};">${escape(title)}</h1></td></tr>
<tr><td dir="${dir}" style="padding:0 28px 14px;text-align:${align};font-size:15px;line-height:1.65;color:${TEXT_PRIMARY};">${bodyHtml}</td></tr>
<tr>${footer(words, centre)}</tr>
</table>
</td></tr></table>
</body>
</html>`;
}

function header(words: Wording, centre: string) {
  return `<td style="padding:26px 28px;background-color:${BRAND_BLUE_DARK};background-image:linear-gradient(135deg,${BRAND_BLUE_LIGHT},${BRAND_BLUE_DARK});color:#ffffff;text-align:center;">
<div style="font-size:22px;font-weight:700;">${escape(centre)}</div>
<div style="margin-top:6px;font-size:12px;color:#ffffff;opacity:0.85;">${words.html('layout.powered_by', { product: words.isolate(PRODUCT_NAME) })}</div>
</td>`;
}

function footer(words: Wording, centre: string) {
  const product = `<a href="${escapeAttr(addressSetting('PUBLIC_SITE'))}" style="color:${BRAND_BLUE_DARK};font-weight:600;text-decoration:none;">${PRODUCT_NAME}</a>`;
  return `<td style="padding:20px 28px;background:${FOOTER_BG};border-top:1px solid ${FOOTER_BORDER};font-size:12px;line-height:1.6;color:${TEXT_MUTED};text-align:center;">
<div>© ${now().getFullYear()} ${escape(centre)}</div>
<div style="margin-top:4px;font-size:11px;">${words.html('layout.powered_by', { product })}</div>
<div style="max-width:440px;margin:8px auto 0;font-size:11px;color:#9ca3af;">${words.html('layout.wrong_recipient')}</div>
</td>`;
}
