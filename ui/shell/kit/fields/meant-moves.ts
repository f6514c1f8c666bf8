import { type MouseEvent, useMemo } from 'react';

const MEANT_PX = 8;

/**
 * For a list that is searched: tells whether a move of the mouse is meant. A hand that rests on it while the other types
 * moves it by a pixel, and Enter would take the row that happens to be below it.
 */
export function useMeantMoves(typed: string) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: it begins anew with each letter
  const way = useMemo(() => ({ x: 0, y: 0, isMeant: false }), [typed]);
  return ({ movementX, movementY }: MouseEvent) => {
    way.x += movementX;
    way.y += movementY;
    way.isMeant ||= Math.hypot(way.x, way.y) >= MEANT_PX;
    return way.isMeant;
  };
}
