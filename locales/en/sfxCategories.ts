/**
 * English words for browsing sound effects by category, spread over three top-level keys.
 */
export default {
  breadcrumb: {
    sfxCategories: 'SFX Categories',
  },
  page: {
    sfxCategories: {
      title: 'SFX Categories',
      description: 'Browse and manage sound effects by category.',
    },
  },
  sfx: {
    category: {
      uncategorized: 'Uncategorized',
    },
  },
};
