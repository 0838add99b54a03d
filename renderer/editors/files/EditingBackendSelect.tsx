/*
 * Offers the entries of EDITING_BACKENDS in a labelled select that keeps no choice of its own: the
 * caller must pass the new id back as value.
 */
import { EDITING_BACKENDS, type EditingBackendId } from '../../../common/pipeline';
import { useTranslation } from '../../language';
import { FieldGroup, Select } from '../../widgets';

interface EditingBackendSelectProps {
  value: EditingBackendId;
  onChange: (backend: EditingBackendId) => void;
  disabled?: boolean;
}

export function EditingBackendSelect({ value, onChange, disabled }: EditingBackendSelectProps) {
  const { t } = useTranslation();
  // Each label's key is built from the id, so a new backend also needs a text under
  // project.editingBackend.options.
  return (
    <FieldGroup label={t('project.editingBackend.label')} title={t('project.editingBackend.title')}>
      <Select
        label={t('project.editingBackend.label')}
        value={value}
        onChange={onChange}
        disabled={disabled}
        options={EDITING_BACKENDS.map((id) => ({
          value: id,
          label: t(`project.editingBackend.options.${id}`),
        }))}
      />
    </FieldGroup>
  );
}
