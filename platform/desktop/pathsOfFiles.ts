import type { CDPSession } from 'puppeteer-core';

/** The disk paths of the files in a list that an expression names in the page, '' for those not from the disk. */
export async function pathsOfFiles(session: CDPSession, list: string): Promise<string[]> {
  const objectGroup = `paths of ${list}`;
  const { result } = await session.send('Runtime.evaluate', { expression: `${list}.length` });
  const paths = await Promise.all(
    Array.from({ length: result.value }, async (_, i) => {
      const expression = `${list}[${i}]`;
      const file = await session.send('Runtime.evaluate', { expression, objectGroup });
      const info = await session
        .send('DOM.getFileInfo', { objectId: file.result.objectId! })
        .catch(() => undefined);
      return info?.path ?? '';
    }),
  );
  await session.send('Runtime.releaseObjectGroup', { objectGroup }).catch(() => {});
  return paths;
}
