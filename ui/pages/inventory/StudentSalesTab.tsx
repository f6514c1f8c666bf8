import { ShoppingBag, Undo2 } from 'lucide-react';
import { useState } from 'react';
import { isOverdue } from '../../../common/memberships.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useInPlace } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { Button, Card, EmptyState, IconButton, Ltr, Table } from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { productDisplayName } from './products.ts';
import { SellDialog } from './SellDialog.tsx';

type Sale = Awaited<ReturnType<typeof api.inventory.listForStudent>>[number];

export function StudentSalesTab({ studentId, studentName }: { studentId: string; studentName: string }) {
  const { t, language } = useLanguage();
  const [selling, setSelling] = useState(false);
  const [soldHere, setSoldHere] = useState(0);
  const loaded = useOperation(
    () =>
      Promise.all([
        api.inventory.listForStudent(studentId),
        api.memberships.getStudentMembership(studentId).catch(() => null),
      ]),
    [studentId],
  );
  const [sales, held] = loaded.data ?? [];
  const { rows, isGone } = useInPlace(sales ?? [], `${studentId} ${soldHere}`);
  // An expired membership gives no discount.
  const tier = held?.membership && !isOverdue(held.membership) ? held.tier : undefined;

  const voidSale = useDelete({
    remove: ({ id }: Sale) => api.inventory.voidSale(id),
    question: ({ productName: name, productNameAr: nameAr, qty, total, soldAt }) => ({
      title: t('inventory.student_sales.void_confirm_title', {
        product: isolated(productDisplayName({ name, nameAr }, language)),
      }),
      body: [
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
      {sales && rows.length === 0 && (
        <EmptyState icon={ShoppingBag} title={t('inventory.student_sales.empty')} />
      )}
      {sales && rows.length > 0 && <SalesTable sales={rows} isVoided={isGone} onVoid={voidSale} />}
      {selling && (
        <SellDialog
          studentId={studentId}
          studentName={studentName}
          tier={tier}
          onSold={() => {
            setSoldHere(count => count + 1);
            return loaded.reload();
          }}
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
  isVoided: (sale: Sale) => boolean;
  onVoid: (sale: Sale) => void;
}

function SalesTable({ sales, isVoided, onVoid }: SalesTableProps) {
  const { t, language } = useLanguage();
  const revenue = sales.reduce((sum, sale) => sum + (isVoided(sale) ? 0 : Number(sale.total)), 0);
  return (
    <Table
      bare
      columns={COLUMNS}
      headOf={column => column !== 'actions' && t(`inventory.${column}`)}
      rows={sales}
      cellsOf={sale => ({
        'col.name': (
          <>
            <bdi>{productDisplayName({ name: sale.productName, nameAr: sale.productNameAr }, language)}</bdi>
            {sale.notes && <p className="hint lines font-normal">{sale.notes}</p>}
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
        actions: isVoided(sale) ? (
          <span className="hint">{t('inventory.student_sales.voided')}</span>
        ) : (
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
          <td className="num end">{revenue.toFixed(2)}</td>
          <td colSpan={2} className="before:hidden" />
        </tr>
      </tfoot>
    </Table>
  );
}
