import { ShoppingBag, Undo2 } from 'lucide-react';
import { useState } from 'react';
import { isOverdue } from '../../../common/memberships.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { Button, Card, EmptyState, IconButton, Ltr, Pagination, Table } from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { productDisplayName } from './products.ts';
import { SellDialog } from './SellDialog.tsx';

type Sale = Awaited<ReturnType<typeof api.inventory.listForStudent>>[number];

export function StudentSalesTab({ studentId, studentName }: { studentId: string; studentName: string }) {
  const { t, language } = useLanguage();
  const [selling, setSelling] = useState(false);
  const loaded = useOperation(
    () =>
      Promise.all([
        api.inventory.listForStudent(studentId),
        api.memberships.getStudentMembership(studentId).catch(() => null),
      ]),
    [studentId],
  );
  const [sales, held] = loaded.data ?? [];
  const list = useList(sales, { pageSize: 25 });
  // An expired membership gives no discount.
  const tier = held?.membership && !isOverdue(held.membership) ? held.tier : undefined;

  const voidSale = useDelete({
    async remove({ id }: Sale) {
      await api.inventory.voidSale(id);
      // Before the question closes: if the rows moved later, a click could meet another sale.
      loaded.setData(([rows, ...rest]) => [rows.filter(sale => sale.id !== id), ...rest]);
    },
    question: ({ productName: name, productNameAr: nameAr, qty, total, soldAt }) => ({
      title: t('inventory.student_sales.void_confirm_title'),
      body: [
        <p key="product" className="font-medium text-ink">
          <bdi>{productDisplayName({ name, nameAr }, language)}</bdi>
        </p>,
        <p key="sale">
          {t('inventory.sell.qty')}: {qty} · {t('inventory.sell.total')}: {total} ·{' '}
          <Ltr>{formatInstant(soldAt, 'MMM dd, yyyy')}</Ltr>
        </p>,
        <p key="loss">{t('inventory.student_sales.void_confirm_body')}</p>,
      ],
      confirmText: t('inventory.student_sales.void'),
      cancelText: t('common.back'),
    }),
    staysOnFailure: true,
    done: 'inventory.toast.void_done',
    after: loaded.reload,
  });

  return (
    <Card
      flush
      title={t('inventory.student_sales.title')}
      description={t('inventory.student_sales.subtitle')}
      actions={
        <Button variant="primary" icon={ShoppingBag} onClick={() => setSelling(true)}>
          {t('inventory.actions.sell')}
        </Button>
      }
    >
      {!sales && <Pending operation={loaded} />}
      {sales?.length === 0 && <EmptyState icon={ShoppingBag} title={t('inventory.student_sales.empty')} />}
      {!!sales?.length && <SalesTable sales={sales} shown={list.paged} onVoid={voidSale} />}
      <Pagination {...list.pager} className="border-line border-t px-4 py-3" />
      {selling && (
        <SellDialog
          studentId={studentId}
          studentName={studentName}
          tier={tier}
          onSold={loaded.reload}
          onClose={() => setSelling(false)}
        />
      )}
    </Card>
  );
}

const COLUMNS = {
  'col.name': 'name',
  'sell.qty': 'number',
  'sell.unit_price': 'money',
  'sell.total': 'money',
  'sell.sold_at': 'date',
  actions: 'menu',
} as const;

interface SalesTableProps {
  sales: Sale[];
  /** Those on this page. */
  shown: Sale[];
  onVoid: (sale: Sale) => void;
}

function SalesTable({ sales, shown, onVoid }: SalesTableProps) {
  const { t, language } = useLanguage();
  return (
    <Table
      bare
      columns={COLUMNS}
      headOf={column => column !== 'actions' && t(`inventory.${column}`)}
      rows={shown}
      cellsOf={sale => ({
        'col.name': (
          <>
            <bdi>{productDisplayName({ name: sale.productName, nameAr: sale.productNameAr }, language)}</bdi>
            {sale.notes && (
              <p className="hint truncate font-normal" dir="auto">
                {sale.notes}
              </p>
            )}
          </>
        ),
        'sell.qty': sale.qty,
        'sell.unit_price': (
          <span className="inline-flex flex-wrap justify-end gap-x-2">
            {sale.originalUnitPrice && <s className="faint">{sale.originalUnitPrice}</s>}
            <span>{sale.unitPrice}</span>
          </span>
        ),
        'sell.total': (
          <>
            {sale.total}
            {Number(sale.discountEgp) > 0 && (
              <p className="text-sm text-success-ink">
                <Ltr>−{sale.discountEgp}</Ltr>
              </p>
            )}
          </>
        ),
        'sell.sold_at': formatInstant(sale.soldAt, 'MMM dd, yyyy'),
        actions: (
          <IconButton
            icon={Undo2}
            size="sm"
            label={t('inventory.student_sales.void')}
            onClick={() => onVoid(sale)}
          />
        ),
      })}
    >
      <tfoot>
        <tr className="font-semibold">
          <td colSpan={3}>{t('inventory.reports.total_revenue')}</td>
          <td className="num end">{sales.reduce((sum, { total }) => sum + Number(total), 0).toFixed(2)}</td>
          <td colSpan={2} className="before:hidden" />
        </tr>
      </tfoot>
    </Table>
  );
}
