import '../main/main.css';
import './child-page';
