import { useEffect, useRef } from 'react';
import { type ModelType, modelsOfType } from '../../../common/settings';
import { useProjectStore } from '../projects/useProjectStore';
import { resolveModelForType } from './modelChoice';
import { useSettingsStore } from './useSettingsStore';

interface NodeModel {
  type: ModelType;
  /** What the node holds now. */
  model: string | undefined;
  onUpdate: (change: { model: string }) => void;
}

/** Binds a model field to a canvas node. A node without a model is given the default of its type, once. */
export function useNodeModelSelection({ type, model, onUpdate }: NodeModel) {
  const { availableModels, modelsLoading, modelsError } = useSettingsStore();
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  const chosen = model?.trim() ?? '';
  const fallback = resolveModelForType(type);

  const latest = useRef(onUpdate);
  latest.current = onUpdate;
  const isGiven = useRef(false);
  useEffect(() => {
    void useSettingsStore.getState().ensureModelsLoaded();
  }, []);
  useEffect(() => {
    // There may be no default before the catalog is here.
    if (chosen !== '' || fallback === '' || isGiven.current) return;
    isGiven.current = true;
    latest.current({ model: fallback });
  }, [chosen, fallback]);

  return {
    value: chosen || fallback,
    onChange: (id: string) => latest.current({ model: id }),
    models: modelsOfType(availableModels ?? [], type),
    modelsLoading,
    modelsError,
    isLoggedIn,
  };
}
