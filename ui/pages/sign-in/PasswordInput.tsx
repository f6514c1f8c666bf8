import { Lock } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Input } from '../../shell/kit/index.ts';

type PasswordInputProps = Omit<ComponentProps<typeof Input>, 'type' | 'dir' | 'size' | 'icon'> & {
  shown: boolean;
};

/** A password stays left to right while its letters are shown. */
export const PasswordInput = ({ shown, ...rest }: PasswordInputProps) => (
  <Input type={shown ? 'text' : 'password'} dir="ltr" size="lg" icon={Lock} {...rest} />
);
