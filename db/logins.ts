/** The login that all installations share. It can access the rows of every centre. */
export const SHARED_LOGIN = 'morvelo_app';

/** The role of the centres' own logins. Each of them can only access the rows of its centre. */
export const TENANT_ROLE = 'morvelo_tenant';

/** Followed by the centre's id without dashes. */
export const TENANT_LOGIN_PREFIX = 'morvelo_t_';
