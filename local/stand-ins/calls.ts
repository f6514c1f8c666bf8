/**
 * The shape of a service's calls: text fields in, an object out, or a `Refusal` with status and
 * code.
 */
export type Body = Record<string, string>;
export type Calls = Record<string, (body: Body) => Promise<object | undefined>>;

export class Refusal extends Error {
  readonly status: number;
  readonly code: string;
  constructor(status: number, code: string, message: string) {
    super(message);
    this.status = status;
    this.code = code;
  }
}
