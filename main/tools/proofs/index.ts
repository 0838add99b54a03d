export * from './buildProofs';
export * from './checkProof';
export * from './DelegationProof';
export * from './listWrittenFiles';
export * from './selectProof';
