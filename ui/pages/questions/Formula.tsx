import katex from 'katex';
import 'katex/dist/katex.min.css';

/** `trust: false` allows no links, images or HTML. A formula with an error is shown as typed, in red. */
function renderTex(tex: string, displayMode: boolean) {
  try {
    const options = { displayMode, throwOnError: false, errorColor: '#dc2626', maxSize: 20 };
    return katex.renderToString(tex, { ...options, trust: false, strict: false });
  } catch {
    return undefined;
  }
}

export default function Formula({ tex, display }: { tex: string; display: boolean }) {
  const markup = renderTex(tex, display);
  if (markup === undefined) return <bdi dir="ltr">{`$${tex}$`}</bdi>;
  return (
    <bdi
      dir="ltr"
      className={display ? 'block' : 'inline-block'}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: KaTeX escapes whatever it is given
      dangerouslySetInnerHTML={{ __html: markup }}
    />
  );
}
