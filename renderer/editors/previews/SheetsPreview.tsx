/*
 * Reads a workbook or a CSV file into a list of sheets and draws the chosen one as a table. A CSV
 * file becomes a single sheet without a name, so that everything after the reading is the same for
 * both.
 */
import { useState } from 'react';
import readWorkbook from 'read-excel-file/browser';
import { decodeText } from '../../../common/encoding';
import { useTranslation } from '../../language';
import { useLoaded } from '../../stores';
import { Spinner, Tabs } from '../../widgets';
import { assertUnpackable } from './assertUnpackable';
import { BrokenDocument } from './BrokenDocument';
import { parseCsv } from './parseCsv';
import { writeCell } from './writeCell';

/**
 * Limits the rows drawn, not those read: of 2500 rows the first 1000 appear, and the foot names
 * both numbers.
 */
const MAX_ROWS = 1000;

interface Sheet {
  sheet: string;
  data: readonly (readonly unknown[])[];
}

/** The cells of a workbook or of a CSV file. */
export default function SheetsPreview({ bytes, isCsv }: { bytes: ArrayBuffer; isCsv: boolean }) {
  const { t } = useTranslation();
  // The position of the sheet as text, which is also the value of its tab.
  const [shown, setShown] = useState('0');
  const read = useLoaded<Sheet[]>(bytes, async () => {
    if (isCsv) return [{ sheet: '', data: parseCsv(decodeText(bytes)) }];
    // Comes before the workbook is unpacked. If it throws, the load fails and the notice for a
    // broken document is shown.
    assertUnpackable(bytes);
    return readWorkbook(new Blob([bytes]));
  });

  if (read.state === 'failed') return <BrokenDocument />;
  if (read.state === 'loading') return <Spinner />;
  const sheets = read.value;
  // A position without a sheet, as in an empty workbook, gives an empty table instead of an error.
  const rows = sheets[Number(shown)]?.data ?? [];
  return (
    <div className="sheets-preview">
      {sheets.length > 1 && (
        <Tabs
          label={t('previews.sheets')}
          value={shown}
          onChange={setShown}
          tabs={sheets.map(({ sheet }, index) => ({ value: String(index), label: sheet }))}
        />
      )}
      <div className="sheets-preview__cells">
        <table>
          <tbody>
            {rows.slice(0, MAX_ROWS).map((row, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: rows keep their order
              <tr key={index}>
                <th>{index + 1}</th>
                {row.map((cell, at) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: cells keep their order
                  <td key={at}>{writeCell(cell)}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      {rows.length > MAX_ROWS && (
        <footer>{t('previews.rows', { drawn: MAX_ROWS, count: rows.length })}</footer>
      )}
    </div>
  );
}
