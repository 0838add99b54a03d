import { z } from 'zod';

// What the searches for photos and for videos have in common.

export const orientation = z.enum(['landscape', 'portrait', 'square']).optional();
export const size = z.enum(['large', 'medium', 'small']).optional();
export const page = z.number().int().min(1).default(1).describe('Page number');
export const perPage = z.number().int().min(1).max(40);
export const MOST = 'Results per page (max 40 for tool result)';
