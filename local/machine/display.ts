import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { hasDisplay } from '../../host/desktop/system.ts';
import { ensureProgram } from './debian.ts';

/** Returns the environment for programs with windows. Without a display, it starts a virtual one. */
export async function startDisplay(): Promise<{ settings: Record<string, string>; stop(): void }> {
  if (hasDisplay()) return { settings: presentDisplay(), stop() {} };
  ensureProgram('Xvfb', 'xvfb');
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1000x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const [number] = await once(server.stdio[3] as NodeJS.ReadableStream, 'data');
  return { settings: { DISPLAY: `:${String(number).trim()}` }, stop: () => void server.kill() };
}

function presentDisplay() {
  const names = ['DISPLAY', 'WAYLAND_DISPLAY', 'XAUTHORITY', 'XDG_RUNTIME_DIR'];
  return Object.fromEntries(names.map(name => [name, process.env[name] ?? '']));
}
