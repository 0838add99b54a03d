export { SecretStore, secretStore } from './SecretStore';
export {
  type AccountSession,
  type AccountUser,
  getAnonSupabaseClient,
  type SupabaseAuthService,
  supabaseAuthService,
} from './SupabaseAuthService';
