/** The login that all installations share: it reaches the rows of every centre. */
export const SHARED_LOGIN = 'morvelo_app';

/** What the centres' own logins have in common: each reaches the rows of its centre only. */
export const TENANT_ROLE = 'morvelo_tenant';

/** The centre's id follows, without its dashes. */
export const TENANT_LOGIN_PREFIX = 'morvelo_t_';
