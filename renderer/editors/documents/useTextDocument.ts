import { useEffect } from 'react';
import { EMPTY_DOCUMENT_STATE, type TextDocument } from './TextDocument';
import type { TextSource } from './TextSource';
import { useTextDocuments } from './useTextDocuments';

/** The text of a source while an editor shows it. It is read again whenever a file of the project changes. */
export function useTextDocument(projectId: string, source: TextSource): TextDocument {
  return useTextDocumentList(projectId, [source])[0]!;
}

/** The same for several sources, in their order. */
export function useTextDocumentList(projectId: string, sources: readonly TextSource[]): TextDocument[] {
  const keys = sources.map(({ key }) => key).join('\n');
  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys name the sources
  useEffect(() => {
    const { read, leave } = useTextDocuments.getState();
    const readAll = () => sources.forEach((source) => void read(source));
    readAll();
    const stop = appBridge.file.onFileChanged(['tree'], (change) => {
      if (change.projectId === projectId) readAll();
    });
    return () => {
      stop();
      sources.forEach(leave);
    };
  }, [projectId, keys]);
  const documents = useTextDocuments((state) => state.documents);
  return sources.map(({ key }) => documents[key] ?? EMPTY_DOCUMENT_STATE);
}
