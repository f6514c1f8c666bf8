import { createContext, useContext } from 'react';

const VerticalContext = createContext({ isAcademic: false });
export const useVertical = () => useContext(VerticalContext);
