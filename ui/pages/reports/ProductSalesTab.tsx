import { Package, Receipt, Wallet } from 'lucide-react';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { sheetOf } from '../../shell/display/csv-text.ts';
import { Card, FigureCard, FigureGrid, Table } from '../../shell/kit/index.ts';
import { ExportButton } from '../../shell/layout/ExportButton.tsx';
import { Pending } from '../../shell/layout/Pending.tsx';
import { EmptyCard } from './EmptyCard.tsx';

const COLUMNS = { name: 'name', units: 'money', revenue: 'money' } as const;

export function ProductSalesTab() {
  const { t } = useLanguage();
  const { branchFilter: branchId } = useBranch();
  const sales = useOperation(() => api.inventory.salesSummary({ branchId }), [branchId]);
  const summary = sales.data;
  if (!summary) return <Pending operation={sales} />;
  if (!summary.salesCount) return <EmptyCard icon={Package} title={t('inventory.reports.empty')} />;

  const titles = {
    name: t('inventory.col.name'),
    units: t('inventory.reports.col_units'),
    revenue: t('inventory.reports.col_revenue'),
  };
  const products = summary.topProducts.map(product => ({
    id: product.productId,
    name: product.productName || product.productNameAr || '—',
    units: product.unitsSold,
    revenue: product.revenue.toFixed(2),
  }));
  const sheet = () =>
    sheetOf(products, [
      [titles.name, ({ name }) => name],
      [titles.units, ({ units }) => units],
      [titles.revenue, ({ revenue }) => revenue],
    ]);
  return (
    <>
      <FigureGrid>
        <FigureCard
          icon={Wallet}
          tone="mint"
          label={t('inventory.reports.total_revenue')}
          value={summary.totalRevenue.toFixed(2)}
        />
        <FigureCard
          icon={Receipt}
          tone="sky"
          label={t('inventory.reports.sales_count')}
          value={summary.salesCount}
        />
      </FigureGrid>
      <Card
        flush
        title={t('inventory.reports.top_products')}
        actions={
          <ExportButton size="sm" fileName="product-sales.csv" rows={sheet}>
            {t('inventory.reports.export_csv')}
          </ExportButton>
        }
      >
        <Table
          bare
          columns={COLUMNS}
          headOf={column => titles[column]}
          rows={products}
          cellsOf={product => product}
        />
      </Card>
    </>
  );
}
