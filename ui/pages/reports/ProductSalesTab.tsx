import { Download, Package, Receipt, Wallet } from 'lucide-react';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { downloadCsv } from '../../shell/display/csv.ts';
import { Button, Card, FigureCard, FigureGrid, Table } from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { productDisplayName } from '../inventory/index.ts';
import { EmptyCard } from './EmptyCard.tsx';

const COLUMNS = { name: 'text', units: 'money', revenue: 'money' } as const;

export function ProductSalesTab() {
  const { t, language } = useLanguage();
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
    cells: [
      productDisplayName({ name: product.productName, nameAr: product.productNameAr }, language),
      product.unitsSold,
      product.revenue.toFixed(2),
    ],
  }));
  const exportProducts = () =>
    downloadCsv('product-sales.csv', [Object.values(titles), ...products.map(({ cells }) => cells)]);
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
          <Button size="sm" icon={Download} onClick={exportProducts}>
            {t('inventory.reports.export_csv')}
          </Button>
        }
      >
        <Table bare columns={COLUMNS} headOf={column => titles[column]}>
          <tbody>
            {products.map(({ id, cells: [name, units, revenue] }) => (
              <tr key={id}>
                <td className="name lines">
                  <bdi>{name}</bdi>
                </td>
                <td className="num end">{units}</td>
                <td className="num end">{revenue}</td>
              </tr>
            ))}
          </tbody>
        </Table>
      </Card>
    </>
  );
}
