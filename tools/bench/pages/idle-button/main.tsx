import { createRoot } from 'react-dom/client';
import { Button } from '../../../../app/toolkit/controls/button.tsx';
import '../../../../app/design/theme.css';

// It looks pressed under a finger, as every button does, and changes nothing.
const root = document.getElementById('root');
if (root) createRoot(root).render(<Button variant="primary">افزودن</Button>);
