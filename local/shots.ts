import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { DATA } from './machine/data.ts';
import { inStudio, type StudioOptions, type View } from './studio.ts';

const USAGE = `npm run shots -- /semesters /groups [--language ar,en] [--theme dark,light] [--width 1440,720]
  [--height 900] [--wording academic] [--centre empty|large] [--user staff@alpha.test|nobody] [--out folder]`;

const text = (fallback: string) => ({ type: 'string' as const, default: fallback });
const { values, positionals: paths } = parseArgs({
  allowPositionals: true,
  options: {
    language: text('ar'),
    theme: text('dark'),
    width: text('1440'),
    height: text('900'),
    wording: text('school'),
    centre: text('ordinary'),
    user: text('owner@alpha.test'),
    out: text(join(DATA, 'shots')),
    help: { type: 'boolean' },
  },
});
if (values.help || paths.length === 0) {
  console.log(USAGE);
  process.exit(values.help ? 0 : 1);
}

const { centre, wording } = values;
const user = values.user === 'nobody' ? null : values.user;
const views = values.language
  .split(',')
  .flatMap(language =>
    values.theme
      .split(',')
      .flatMap(theme =>
        values.width
          .split(',')
          .map(width => ({ language, theme, width: Number(width), height: Number(values.height) }) as View),
      ),
  );

await inStudio({ centre, wording, user } as StudioOptions, async ({ open, shoot }) => {
  for (const path of paths) {
    const route = path.match(/\w+/g)?.join('-') ?? 'home';
    for (const view of views) {
      const page = await open(path, view);
      const name = [route, centre, wording, view.language, view.theme, view.width].join('-');
      await shoot(page, join(values.out, `${name}.png`));
      await page.context().close();
    }
  }
});
