import type { MiniClassroomData } from '../../common/classroom';
import type { PromptGalleryItem, PromptGalleryPage } from '../../common/prompts';
import type { IpcResult } from '../envelope';

/** How many chats were sent, were there already, and failed. */
export interface ChatHistoryUpload {
  uploaded: number;
  skipped: number;
  errored: number;
  total: number;
}

/** What the hosted services offer beside the account itself. */
export interface ServiceRequests {
  /** Pages count from 0. */
  'prompts:list': {
    ask: { page?: number; pageSize?: number; featured?: boolean; categoryId?: number | null };
    answer: IpcResult<PromptGalleryPage>;
  };
  'prompts:search': {
    ask: { query?: string; page?: number; pageSize?: number };
    answer: IpcResult<PromptGalleryPage>;
  };
  'prompts:getAll': { ask: unknown; answer: IpcResult<PromptGalleryItem[]> };
  'prompts:getFeatured': { ask: unknown; answer: IpcResult<PromptGalleryItem[]> };
  /** Nobody answers this one: "prompts:list" takes a category. */
  'prompts:getByCategory': { ask: { categoryId: number }; answer: IpcResult<PromptGalleryItem[]> };
  'prompts:getCategories': { ask: unknown; answer: IpcResult<{ id: number; name: string }[]> };
  'prompts:getById': { ask: { id: number }; answer: IpcResult<PromptGalleryItem | null> };

  /** Null when signed out. */
  'miniClassroom:getData': { ask: undefined; answer: MiniClassroomData | null };
  'oss:getStsToken': { ask: undefined; answer: IpcResult<{ expiration: string }> };
  'oss:invalidateStsToken': { ask: undefined; answer: IpcResult<null> };
  'oss:testConnection': { ask: undefined; answer: { success: boolean; message: string } };
  /** Every stored chat of the signed-in account. */
  'chat:uploadHistory': { ask: undefined; answer: IpcResult<ChatHistoryUpload> };
  'rum:sendTestException': { ask: undefined; answer: IpcResult<{ sent: true }> };
}
