/**
 * Chinese words for sound effect categories, under the English keys.
 */
export default {
  breadcrumb: {
    sfxCategories: '音效分类',
  },
  page: {
    sfxCategories: {
      title: '音效分类',
      description: '按分类浏览和管理音效。',
    },
  },
  sfx: {
    category: {
      uncategorized: '未分类',
    },
  },
};
