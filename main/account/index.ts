export { OssService, uploadContentType } from './OssService';
export { registerOssHandlers } from './registerOssHandlers';
export { registerSupabaseHandlers } from './registerSupabaseHandlers';
export { secretStore } from './SecretStore';
export { getAnonSupabaseClient, supabaseAuthService } from './SupabaseAuthService';
