export * from './buildProofs';
export * from './checkProof';
export * from './DelegationProof';
export * from './selectProof';
