import { useState } from 'react';
import { useLocation } from 'react-router';

/** Whom the user has just added, or was led to by a finding of the review: the id of a character or place. */
export function useWantedMember() {
  const { state } = useLocation();
  return useState<string | undefined>(state?.castId);
}
