export { OssService, uploadContentType } from './OssService';
export { registerOssHandlers } from './registerOssHandlers';
export { registerSupabaseHandlers } from './registerSupabaseHandlers';
export { secretStore } from './SecretStore';
export { NoCloudStorage } from './StsCredentialManager';
export { getAnonSupabaseClient, supabaseAuthService } from './SupabaseAuthService';
