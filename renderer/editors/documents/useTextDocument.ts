import { useEffect } from 'react';
import { NEW_DOCUMENT, type TextDocument } from './TextDocument';
import type { TextSource } from './TextSource';
import { useTextDocuments } from './useTextDocuments';

/** The text of a source while an editor shows it. It is read again whenever a file of the project changes. */
export function useTextDocument(projectId: string, source: TextSource): TextDocument {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key names the source
  useEffect(() => {
    const { read, leave } = useTextDocuments.getState();
    void read(source);
    const stop = appBridge.file.onFileChanged(['tree'], (change) => {
      if (change.projectId === projectId) void read(source);
    });
    return () => {
      stop();
      leave(source);
    };
  }, [projectId, source.key]);
  return useTextDocuments(({ documents }) => documents[source.key]) ?? NEW_DOCUMENT;
}
