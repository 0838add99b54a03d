import { useEffect, useRef } from 'react';
import type { ModelType } from '../../../common/settings';
import { hasHostedService } from '../../hasHostedService';
import { useProjectStore } from '../projects/useProjectStore';
import { offerModels, resolveModelForType } from './modelChoice';
import { useSettingsStore } from './useSettingsStore';

interface NodeModel {
  type: ModelType;
  /** The one model that can do the work of the node. */
  only?: string;
  /** What the node holds now. */
  model: string | undefined;
  onUpdate: (change: { model: string }) => void;
}

/** Binds a model field to a canvas node. A node without a model is given the default of its type, once. */
export function useNodeModelSelection({ type, only, model, onUpdate }: NodeModel) {
  const { availableModels, gatewayModels, modelsLoading, modelsError, newApiSource } = useSettingsStore();
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  const chosen = model?.trim() ?? '';
  const fallback = only ?? resolveModelForType(type);
  const models = offerModels(type, gatewayModels, availableModels, only);
  const value = chosen || fallback;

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
    value,
    onChange: (id: string) => latest.current({ model: id }),
    models,
    /** The catalog is here, and does not have the model for this. It knows nothing of a gateway of the user's own. */
    isWithdrawn:
      newApiSource !== 'local' &&
      gatewayModels.length === 0 &&
      !!availableModels?.length &&
      !modelsLoading &&
      value !== '' &&
      !models.some(({ id }) => id === value),
    modelsLoading,
    modelsError,
    /** The account's models wait for it. */
    needsSignIn: !isLoggedIn && hasHostedService() && gatewayModels.length === 0,
  };
}
