import { publicHandler } from '../lib/handlers.ts';
import { getCurrentSession } from '../lib/session.ts';

export const authOperations = {
  async getSession() {
    return { user: getCurrentSession()?.user ?? null };
  },
};

export function registerAuthHandlers() {
  publicHandler('auth.getSession', authOperations.getSession);
}
