import { getDb, schema } from '../../db/client.ts';
import { recordActivity } from '../lib/activity.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { type Importer, type ImportResult, importRows, type SheetRow } from '../lib/import/batch.ts';
import { groupImporter, studentImporter, subjectImporter, teacherImporter } from '../lib/import/importers.ts';
import { type ImportMethod, type Recognized, recognizeRows } from '../lib/import/recognize.ts';
import { invalidValue } from '../lib/input.ts';
import { register } from '../lib/registry.ts';
import { assertOwnReferences } from '../lib/rows.ts';

const METHODS: ImportMethod[] = ['students', 'teachers', 'subjects', 'groups'];

export const bulkImportOperations = {
  /** For the preview: which rows are stored already, and how the names in them are spelled there. */
  async recognize(ctx: SessionContext, { method, rows, branchId = null }: Preview): Promise<Recognized> {
    if (!METHODS.includes(method)) throw invalidValue('Nothing of that kind is imported');
    await requirePermission(ctx, `${method}.create`);
    return recognizeRows(ctx, method, rows, branchId);
  },
  students: importOf('student', studentImporter),
  teachers: importOf('teacher', teacherImporter),
  subjects: importOf('subject', subjectImporter),
  groups: importOf('group', groupImporter),
};

export function registerBulkImportHandlers() {
  register('bulkImport', bulkImportOperations);
}

interface Preview {
  method: ImportMethod;
  rows: Record<string, string>[];
  branchId?: string | null;
}

interface Sheet {
  rows: SheetRow[];
  /** The branch of the new students and groups. */
  branchId?: string | null;
}

/** Needs the same permission as adding a single one. */
function importOf<V>(
  entity: 'student' | 'teacher' | 'subject' | 'group',
  importerFor: (tenantId: string, branchId: string | null) => Importer<V> | Promise<Importer<V>>,
) {
  return async (ctx: SessionContext, { rows, branchId = null }: Sheet): Promise<ImportResult> => {
    await requirePermission(ctx, `${entity}s.create`);
    const tenantId = requireTenant(ctx);
    if (!Array.isArray(rows) || rows.length === 0) return { successCount: 0, failures: [] };

    await assertOwnReferences(getDb(), ctx, { Branch: [schema.branches, branchId] });
    const result = await importRows(tenantId, rows, await importerFor(tenantId, branchId));
    if (result.successCount > 0) {
      const description = `Bulk-imported ${result.successCount} ${entity}s`;
      await recordActivity(ctx, `${entity}.import`, description, { resourceType: entity });
    }
    return result;
  };
}
