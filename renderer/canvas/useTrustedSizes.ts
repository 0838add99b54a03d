import { useStoreApi } from '@xyflow/react';
import { useState } from 'react';
import { isOneOfCrowd } from './parts/CrowdNode';

type Graph = ReturnType<typeof useStoreApi>;

/**
 * The graph widget measures every node that comes into sight, and then has all others look whether it concerns them: a
 * third of the work of a frame in which a row of nodes enters. One of a crowd that is as large as the widget knew holds
 * no news. To be called above the graph, which keeps the function that it finds at first.
 */
export function useTrustedSizes(): void {
  const graph = useStoreApi();
  useState(() => trustSizes(graph));
}

function trustSizes(graph: Graph): void {
  const { updateNodeInternals: measure, nodeLookup } = graph.getState();
  graph.setState({
    updateNodeInternals(updates, options) {
      const news = [...updates].filter(([id, { nodeElement }]) => {
        const { measured, internals } = nodeLookup.get(id) ?? {};
        return !(
          internals?.handleBounds &&
          isOneOfCrowd(nodeElement) &&
          nodeElement.offsetWidth === measured?.width &&
          nodeElement.offsetHeight === measured.height
        );
      });
      if (news.length > 0) measure(new Map(news), options);
    },
  });
}
