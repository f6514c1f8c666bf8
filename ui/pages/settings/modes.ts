/*
 * Holds what the mode switch needs to know about the two modes: icon, counterpart and text key.
 */
import { GraduationCap, School } from 'lucide-react';
import type { Vertical } from '../../../db/schema/tenancy.ts';

export const MODE_ICONS = { school: School, academic: GraduationCap };

export const otherMode = (mode: Vertical): Vertical => (mode === 'school' ? 'academic' : 'school');

export const modeName = (mode: Vertical) => `settings.vertical.mode.${mode}.name` as const;
