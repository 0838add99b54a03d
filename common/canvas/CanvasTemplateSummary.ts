/** "approved" is public; a shared canvas in any other state is seen by its author alone. */
export type CanvasReviewStatus = 'pending' | 'approved' | 'rejected' | 'archived';

/** What lists show of a canvas that somebody shared as a template. */
export interface CanvasTemplateSummary {
  id: string;
  title: string;
  categoryId: number;
  categoryName: string;
  /** Good for an hour, like the thumbnail. */
  coverUrl: string;
  coverThumbnailUrl: string;
  coverMediaType: 'image' | 'video';
  nodeCount: number;
  isFeatured: boolean;
  isOfficial: boolean;
  reviewStatus: CanvasReviewStatus;
  rejectReason?: string;
  submittedAt: string;
  authorDisplayName?: string;
}
