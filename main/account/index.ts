export { OssService } from './OssService';
export { registerSupabaseHandlers } from './registerSupabaseHandlers';
export { SecretStore, secretStore } from './SecretStore';
export { type StsCredentials, stsCredentialManager } from './StsCredentialManager';
export {
  type AccountSession,
  getAnonSupabaseClient,
  type SupabaseAuthService,
  supabaseAuthService,
} from './SupabaseAuthService';
